/*
 * Registers the reports page, loaded on demand and guarded by the permission to view reports.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'reports', permission: PERMISSIONS.VIEW_REPORTS, load: () => import('./reports-page') },
  ],
} satisfies AreaRoutes
