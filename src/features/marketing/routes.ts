/*
 * Registers the back-office `marketing` page, loaded on demand and tied to the campaign viewing
 * permission.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'marketing', permission: PERMISSIONS.VIEW_CAMPAIGNS, load: () => import('./marketing-page') },
  ],
} satisfies AreaRoutes
