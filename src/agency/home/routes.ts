/*
 * Loads the agency home page on demand at the area's empty path.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: '', load: () => import('./agency-home-page') }] satisfies PageRoute[]
