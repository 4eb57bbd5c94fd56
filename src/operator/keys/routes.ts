/*
 * Registers the operator keys page, loaded only when its route needs it.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'operator-keys', load: () => import('./operator-keys-page') },
] satisfies OperatorRoute[]
