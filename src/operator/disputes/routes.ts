/*
 * Maps the disputes path to a page imported only on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'disputes', load: () => import('./marketplace-disputes-page') },
] satisfies OperatorRoute[]
