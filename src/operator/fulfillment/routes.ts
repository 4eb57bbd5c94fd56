/*
 * Maps the `fulfillment` path to its page, imported on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'fulfillment', load: () => import('./operator-fulfillment-page') },
] satisfies OperatorRoute[]
