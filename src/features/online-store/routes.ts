/*
 * Registers the back office's ecommerce page behind its view permission, loaded on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'ecommerce', permission: PERMISSIONS.VIEW_ECOMMERCE, load: () => import('./ecommerce-page') },
  ],
} satisfies AreaRoutes
