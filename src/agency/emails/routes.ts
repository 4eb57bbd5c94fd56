/*
 * Maps the `onboarding` path to its page, which is imported when `load` is called.
 */
import type { PageRoute } from '@/shared/navigation/area-routes'

export default [{ path: 'onboarding', load: () => import('./agency-onboarding-page') }] satisfies PageRoute[]
