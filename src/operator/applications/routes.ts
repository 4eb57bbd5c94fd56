/*
 * Maps three review pages to their operator paths, each loaded through a dynamic import when
 * needed.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'applications', load: () => import('./merchant-applications-page') },
  { path: 'supplier-applications', load: () => import('./supplier-applications-page') },
  { path: 'supplier-invitations', load: () => import('./supplier-invitations-page') },
] satisfies OperatorRoute[]
