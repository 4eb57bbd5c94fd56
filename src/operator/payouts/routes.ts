/*
 * Registers the payouts path and loads its page on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'payouts', load: () => import('./marketplace-payouts-page') },
] satisfies OperatorRoute[]
