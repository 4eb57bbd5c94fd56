/*
 * Registers the developer-apps path with a page imported on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'developer-apps', load: () => import('./developer-applications-page') },
] satisfies OperatorRoute[]
