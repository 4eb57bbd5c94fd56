/*
 * Registers the supplier page under its path and loads its code on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'sourcing-suppliers', load: () => import('./sourcing-suppliers-page') },
] satisfies OperatorRoute[]
