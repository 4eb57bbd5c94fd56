/*
 * Maps `commissions` to a page module imported when `load` is called.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'commissions', load: () => import('./commission-rules-page') },
] satisfies OperatorRoute[]
