/*
 * Registers the collections page for the back office, with its permission and an import on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'collections',
      permission: PERMISSIONS.VIEW_COLLECTIONS,
      load: () => import('./collections-page'),
    },
  ],
} satisfies AreaRoutes
