/*
 * Registers the back-office page at "cms", loaded on demand and tied to a view permission.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'cms', permission: PERMISSIONS.VIEW_CMS, load: () => import('./content-management-page') },
  ],
} satisfies AreaRoutes
