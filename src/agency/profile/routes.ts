/*
 * Serves the shared profile page inside the agency area.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [
  { path: 'profile', load: () => import('@/shared/profile/profile-page') },
] satisfies PageRoute[]
