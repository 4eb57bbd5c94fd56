/*
 * Maps paths to the pages behind them, each through a dynamic `import()`, so that a page's code is
 * requested only when its `load` is called.
 */
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  standalone: [
    { path: '/forgot-password', load: () => import('./forgot-password-page') },
    { path: '/reset-password', load: () => import('./reset-password-page') },
    { path: '/register/owner', load: () => import('./register-owner-page') },
    { path: '/join', load: () => import('./join-page') },
    { path: '/supplier-register', load: () => import('./supplier-register-page') },
    { path: '/unsubscribe', load: () => import('./unsubscribe-page') },
  ],
} satisfies AreaRoutes
