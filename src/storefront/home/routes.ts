/*
 * Maps `/` to the home page, whose code is fetched when `load` is called.
 */
import type { ShopRoute } from '../shop-route'

export default [{ path: '/', load: () => import('./shop-home-page') }] satisfies ShopRoute[]
