/*
 * Maps the `support` path to its page, loaded on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'support', load: () => import('./agency-support-page') }] satisfies PageRoute[]
