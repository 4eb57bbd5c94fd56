/*
 * Maps the `b2b-conversions` path to a page module imported when `load` runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'b2b-conversions', load: () => import('./wholesale-conversions-page') },
] satisfies OperatorRoute[]
