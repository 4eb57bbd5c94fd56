/*
 * Maps the catalogue's paths to pages that are imported only when load is called. Both product
 * paths must name their parameter slug, as the shared page reads it by that name.
 */
import type { ShopRoute } from '../shop-route'

export default [
  { path: '/products', load: () => import('./list/shop-products-page') },
  { path: '/categories', load: () => import('./shop-categories-page') },
  { path: '/search', load: () => import('./list/shop-search-page') },
  { path: '/category/:category', load: () => import('./list/shop-category-page') },
  { path: '/product/:slug', load: () => import('./product/shop-product-page') },
  // As the links in posts and lookbooks are written by default.
  { path: '/products/:slug', load: () => import('./product/shop-product-page') },
] satisfies ShopRoute[]
