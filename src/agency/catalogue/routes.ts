/*
 * Maps the `taxonomy` path to its page, imported only on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'taxonomy', load: () => import('./agency-catalogue-page') }] satisfies PageRoute[]
