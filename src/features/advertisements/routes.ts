/*
 * Registers the advertisements page in the back office, behind the viewing permission; its code is
 * imported when load is called.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'advertisements',
      permission: PERMISSIONS.VIEW_ADVERTISING,
      load: () => import('./advertisements-page'),
    },
  ],
} satisfies AreaRoutes
