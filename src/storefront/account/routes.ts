import type { ShopRoute } from '../shop-route'

export default [
  { path: '/login', load: () => import('./shop-login-page'), bare: true },
  { path: '/account', load: () => import('./shop-account-page') },
] satisfies ShopRoute[]
