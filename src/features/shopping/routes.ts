/*
 * Declares the back-office routes for shopping, each with the permission it requires and a dynamic
 * import that fetches the page only when `load` is called.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'shopping',
      permission: PERMISSIONS.VIEW_ECOMMERCE,
      load: () => import('./carts/shopping-management-page'),
    },
    {
      path: 'recommendations',
      permission: PERMISSIONS.MANAGE_DISCOVERY,
      load: () => import('./discovery/recommendations-page'),
    },
  ],
} satisfies AreaRoutes
