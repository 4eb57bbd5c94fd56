/*
 * Registers the orders page in the back office, loaded on demand and tied to VIEW_ECOMMERCE.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'orders', permission: PERMISSIONS.VIEW_ECOMMERCE, load: () => import('./orders-page') },
  ],
} satisfies AreaRoutes
