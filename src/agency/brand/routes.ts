/*
 * Registers the brand page under 'brand', loading its code on demand.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'brand', load: () => import('./agency-brand-page') }] satisfies PageRoute[]
