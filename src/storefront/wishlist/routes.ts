/*
 * Maps `/wishlist` to its page, whose module is imported only when `load` is called.
 */
import type { ShopRoute } from '../shop-route'

export default [{ path: '/wishlist', load: () => import('./shop-wishlist-page') }] satisfies ShopRoute[]
