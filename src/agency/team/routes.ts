/*
 * Maps the "members" path to the team page, loaded on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'members', load: () => import('./agency-team-page') }] satisfies PageRoute[]
