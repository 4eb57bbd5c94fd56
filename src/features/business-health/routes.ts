/*
 * Declares the back-office route of the Business Health page with its permissions, and imports the
 * page on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'business-health',
      permission: PERMISSIONS.VIEW_CREDIT_SCORES,
      topLevelPermission: PERMISSIONS.VIEW_B2B,
      load: () => import('./business-health-page'),
    },
  ],
} satisfies AreaRoutes
