/*
 * Maps two settings paths to pages, each imported when its load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'branding', load: () => import('./marketplace-branding-page') },
  { path: 'storefront', load: () => import('./marketplace-storefront-page') },
] satisfies OperatorRoute[]
