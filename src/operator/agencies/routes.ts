/*
 * Maps two operator paths to pages that are imported when first needed.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'agencies', load: () => import('./operator-agencies-page') },
  { path: 'agency-applications', load: () => import('./agency-applications-page') },
] satisfies OperatorRoute[]
