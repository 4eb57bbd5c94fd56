/*
 * Maps the portal and the consent page to loaders that import their code on demand.
 */
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  standalone: [
    { path: '/developers/*', load: () => import('./developer-portal-routes') },
    { path: '/connect/authorize', load: () => import('./consent/connect-authorize-page') },
  ],
} satisfies AreaRoutes
