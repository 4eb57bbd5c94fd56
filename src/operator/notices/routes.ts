/*
 * Registers the broadcasts path, whose page is fetched by dynamic import when load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'broadcasts', load: () => import('./operator-broadcasts-page') },
] satisfies OperatorRoute[]
