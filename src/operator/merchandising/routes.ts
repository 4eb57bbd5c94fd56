/*
 * Registers the merchandising page, whose module is imported only when `load` is called.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'marketplace-merchandising', load: () => import('./marketplace-merchandising-page') },
] satisfies OperatorRoute[]
