/*
 * Serves the dashboard, imported on demand, at the empty path.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: '', load: () => import('./operator-dashboard-page') }] satisfies OperatorRoute[]
