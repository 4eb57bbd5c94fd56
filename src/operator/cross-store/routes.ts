/*
 * Maps the orders, customers and products paths to pages that are imported on demand.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'orders', load: () => import('./operator-orders-page') },
  { path: 'customers', load: () => import('./operator-customers-page') },
  { path: 'products', load: () => import('./operator-products-page') },
] satisfies OperatorRoute[]
