/*
 * Loads the standing rules page on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'standing-rules', load: () => import('./standing-rules-page') }] satisfies PageRoute[]
