import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

const load = () => import('./frame/area-to-come-page')

/** Paths whose area isn't built. An entry is ignored as soon as an area's `routes.ts` declares the same path. */
export default {
  backOffice: [
    { path: 'advertisements', permission: PERMISSIONS.VIEW_ADVERTISING, load },
    { path: 'marketplace-promos', permission: PERMISSIONS.VIEW_ECOMMERCE, load },
  ],
} satisfies AreaRoutes
