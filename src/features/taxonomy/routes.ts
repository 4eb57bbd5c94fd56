/*
 * Ties the back office's categories path to the inventory permission and imports its page on
 * demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'categories', permission: PERMISSIONS.MANAGE_INVENTORY, load: () => import('./categories-page') },
  ],
} satisfies AreaRoutes
