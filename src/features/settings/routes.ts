/*
 * Lists the back office addresses of the settings, whose pages are fetched only when their route
 * is opened.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'settings/*', permission: PERMISSIONS.VIEW_SETTINGS, load: () => import('./settings-page') },
    { path: 'data-export', load: () => import('./export/data-export-page') },
  ],
} satisfies AreaRoutes
