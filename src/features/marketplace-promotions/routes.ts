/*
 * Registers the back-office `marketplace-promos` page, loaded on demand and tied to the e-commerce
 * viewing permission.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'marketplace-promos',
      permission: PERMISSIONS.VIEW_ECOMMERCE,
      load: () => import('./marketplace-promos-page'),
    },
  ],
} satisfies AreaRoutes
