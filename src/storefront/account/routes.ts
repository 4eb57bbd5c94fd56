/*
 * Lists the account area's routes. Each page sits behind a dynamic import, so its code loads only
 * once `load` is called.
 */
import type { ShopRoute } from '../shop-route'

export default [
  { path: '/login', load: () => import('./shop-login-page'), bare: true },
  { path: '/forgot-password', load: () => import('./shop-forgot-password-page'), bare: true },
  { path: '/reset-password', load: () => import('./shop-reset-password-page'), bare: true },
  { path: '/account', load: () => import('./shop-account-page') },
  { path: '/order', load: () => import('./orders/shop-order-page') },
] satisfies ShopRoute[]
