/*
 * Lists the pages for accepting invitations and for the app secret as `standalone` routes, each
 * loaded on demand.
 */
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  standalone: [
    { path: '/accept-invite', load: () => import('./invitations/accept-client-invite-page') },
    { path: '/agency/accept', load: () => import('./invitations/accept-team-invite-page') },
    { path: '/agency/app-secret', load: () => import('./apps/app-secret-page') },
  ],
} satisfies AreaRoutes
