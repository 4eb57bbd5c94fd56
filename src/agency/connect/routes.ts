/*
 * Maps `connect-apps` to its page, which is imported only when `load` runs.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [
  { path: 'connect-apps', load: () => import('./agency-connect-apps-page') },
] satisfies PageRoute[]
