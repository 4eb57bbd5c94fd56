/*
 * Adds the specifications page to the back office under the inventory permission, loading its code
 * on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'product-specifications',
      permission: PERMISSIONS.MANAGE_INVENTORY,
      load: () => import('./product-specifications-page'),
    },
  ],
} satisfies AreaRoutes
