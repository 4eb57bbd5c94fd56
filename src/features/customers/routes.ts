/*
 * Puts the customers page in the back office behind the view permission, loading its code on
 * demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'customers', permission: PERMISSIONS.VIEW_CUSTOMERS, load: () => import('./customers-page') },
  ],
} satisfies AreaRoutes
