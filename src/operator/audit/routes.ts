/*
 * Maps `audit` to a page module imported when `load` is called.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: 'audit', load: () => import('./audit-log-page') }] satisfies OperatorRoute[]
