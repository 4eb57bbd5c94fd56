/*
 * Maps the integrations path to its page, imported only when load runs.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [
  { path: 'integrations', load: () => import('./agency-integrations-page') },
] satisfies PageRoute[]
