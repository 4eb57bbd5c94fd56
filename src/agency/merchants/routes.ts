/*
 * Loads the merchant list and the single merchant page on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [
  { path: 'clients', load: () => import('./agency-merchants-page') },
  { path: 'clients/:clientId', load: () => import('./agency-merchant-detail-page') },
] satisfies PageRoute[]
