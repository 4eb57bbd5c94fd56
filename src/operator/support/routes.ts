/*
 * Registers the support page, whose module is imported only when load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: 'support', load: () => import('./operator-support-page') }] satisfies OperatorRoute[]
