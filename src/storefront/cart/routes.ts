/*
 * Maps /cart to the bag page, whose module loads on demand.
 */
import type { ShopRoute } from '../shop-route'

export default [{ path: '/cart', load: () => import('./shop-cart-page') }] satisfies ShopRoute[]
