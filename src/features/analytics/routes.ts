/*
 * Registers the back-office analytics page with its two permissions and imports the page's module
 * only when `load` is called.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'analytics',
      permission: PERMISSIONS.VIEW_REPORTS,
      topLevelPermission: PERMISSIONS.VIEW_ANALYTICS,
      load: () => import('./store-analytics-page'),
    },
  ],
} satisfies AreaRoutes
