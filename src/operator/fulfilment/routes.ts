/*
 * Registers a `fulfillment` path whose page loads on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'fulfillment', load: () => import('./operator-fulfilment-page') },
] satisfies OperatorRoute[]
