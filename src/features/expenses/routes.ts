/*
 * Registers the expenses page in the back office behind the view permission, loading its code on
 * demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'expenses', permission: PERMISSIONS.VIEW_EXPENSES, load: () => import('./expenses-page') },
  ],
} satisfies AreaRoutes
