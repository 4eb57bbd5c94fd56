import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'settings/*', permission: PERMISSIONS.VIEW_SETTINGS, load: () => import('./settings-page') },
  ],
} satisfies AreaRoutes
