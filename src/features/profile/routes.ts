import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [{ path: 'profile', load: () => import('./profile-page') }],
} satisfies AreaRoutes
