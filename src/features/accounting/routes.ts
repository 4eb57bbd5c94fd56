/*
 * Registers the accounting page in the back office behind its view permission, loaded on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'accounting', permission: PERMISSIONS.VIEW_ACCOUNTING, load: () => import('./accounting-page') },
  ],
} satisfies AreaRoutes
