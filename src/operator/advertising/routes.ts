/*
 * Maps the advertisements path to its page, which is imported when the route loads.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'advertisements', load: () => import('./operator-advertisements-page') },
] satisfies OperatorRoute[]
