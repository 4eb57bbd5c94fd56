/*
 * Declares the directory and single-store pages, each imported on demand.
 */
import type { ShopRoute } from '../shop-route'

export default [
  { path: '/stores', load: () => import('./shop-stores-page') },
  { path: '/store/:storeCode', load: () => import('./shop-store-page') },
] satisfies ShopRoute[]
