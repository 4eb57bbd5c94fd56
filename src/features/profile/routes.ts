/*
 * Registers the back-office profile path with its shared, on-demand page.
 */
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [{ path: 'profile', load: () => import('@/shared/profile/profile-page') }],
} satisfies AreaRoutes
