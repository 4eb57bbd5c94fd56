/*
 * Maps admins to the access page, imported when load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: 'admins', load: () => import('./access-control-page') }] satisfies OperatorRoute[]
