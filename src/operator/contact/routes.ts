/*
 * Maps the `contact` path to a page module imported when `load` runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [{ path: 'contact', load: () => import('./contact-inbox-page') }] satisfies OperatorRoute[]
