/*
 * Registers the integrations page in the back office behind its permission, with the page's code
 * loaded on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'integrations',
      permission: PERMISSIONS.VIEW_INTEGRATIONS,
      load: () => import('./integrations-page'),
      only: 'app',
    },
  ],
} satisfies AreaRoutes
