/*
 * Adds the appearance page, whose code is imported on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'appearance', load: () => import('./agency-appearance-page') }] satisfies PageRoute[]
