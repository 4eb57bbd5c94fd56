/*
 * Maps the merchant list and detail paths to pages loaded on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'merchants', load: () => import('./merchants-page') },
  { path: 'merchants/:storeId', load: () => import('./merchant-detail-page') },
] satisfies OperatorRoute[]
