/*
 * Maps `domains` to its page, which is imported only when `load` runs.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'domains', load: () => import('./agency-domains-page') }] satisfies PageRoute[]
