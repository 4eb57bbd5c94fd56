/*
 * Registers the back-office procurement path, guarded by VIEW_SOURCING, whose page is imported on
 * demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'procurement', permission: PERMISSIONS.VIEW_SOURCING, load: () => import('./procurement-page') },
  ],
} satisfies AreaRoutes
