import type { ShopRoute } from '../shop-route'

export default [
  { path: '/products', load: () => import('./list/shop-products-page') },
  { path: '/search', load: () => import('./list/shop-search-page') },
  { path: '/category/:category', load: () => import('./list/shop-category-page') },
  { path: '/product/:slug', load: () => import('./product/shop-product-page') },
] satisfies ShopRoute[]
