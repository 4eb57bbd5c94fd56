/*
 * Registers the listing reviews page, loaded only when its route needs it.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'listing-reviews', load: () => import('./listing-reviews-page') },
] satisfies OperatorRoute[]
