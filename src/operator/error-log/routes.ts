/*
 * Maps the error-logs path to a page imported on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: 'error-logs', load: () => import('./error-logs-page') }] satisfies OperatorRoute[]
