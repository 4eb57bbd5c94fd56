/*
 * Maps returns paths to pages imported on demand; both back-office paths require VIEW_RETURNS,
 * while the standalone credit offer page names no permission.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'returns', permission: PERMISSIONS.VIEW_RETURNS, load: () => import('./returns-page') },
    {
      path: 'returns/new',
      permission: PERMISSIONS.VIEW_RETURNS,
      load: () => import('./new/new-in-store-return-page'),
    },
  ],
  standalone: [{ path: '/credit-offer', load: () => import('./credit-offer-page') }],
} satisfies AreaRoutes
