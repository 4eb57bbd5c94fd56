/*
 * Registers the profile path with the shared profile page, loaded on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'profile', load: () => import('@/shared/profile/profile-page') },
] satisfies OperatorRoute[]
