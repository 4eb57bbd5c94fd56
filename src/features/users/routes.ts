/*
 * Registers the back office's users page, loaded on demand and tied to VIEW_USERS.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [{ path: 'users', permission: PERMISSIONS.VIEW_USERS, load: () => import('./users-page') }],
} satisfies AreaRoutes
