/*
 * Registers the dashboard page in the back office, behind its permission, and loads it on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'dashboard', permission: PERMISSIONS.VIEW_DASHBOARD, load: () => import('./dashboard-page') },
  ],
} satisfies AreaRoutes
