/*
 * Registers the checkout's path; its page is loaded on demand.
 */
import type { ShopRoute } from '../shop-route'

export default [{ path: '/checkout', load: () => import('./shop-checkout-page') }] satisfies ShopRoute[]
