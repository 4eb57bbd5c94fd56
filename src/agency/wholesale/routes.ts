/*
 * Registers the wholesale applications page, imported on demand when its loader runs.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [
  { path: 'wholesale-applications', load: () => import('./agency-wholesale-applications-page') },
] satisfies PageRoute[]
