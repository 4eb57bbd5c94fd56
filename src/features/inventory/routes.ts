/*
 * Maps two back-office paths to pages loaded on demand, with separate permissions for viewing the
 * inventory and editing it in bulk.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'inventory', permission: PERMISSIONS.VIEW_INVENTORY, load: () => import('./inventory-page') },
    {
      path: 'inventory/bulk-edit',
      permission: PERMISSIONS.MANAGE_INVENTORY,
      load: () => import('./bulk/bulk-edit-page'),
    },
  ],
} satisfies AreaRoutes
