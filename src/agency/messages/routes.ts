/*
 * Loads the agency's messages page on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'messages', load: () => import('./agency-messages-page') }] satisfies PageRoute[]
