/*
 * Registers the infra path, with a page that loads on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'infra', load: () => import('./infrastructure-health-page') },
] satisfies OperatorRoute[]
