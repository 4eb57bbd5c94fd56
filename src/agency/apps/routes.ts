/*
 * Registers the apps page under 'apps', loading its code on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'apps', load: () => import('./agency-apps-page') }] satisfies PageRoute[]
