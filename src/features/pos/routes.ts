/*
 * Lists the point-of-sale pages for the router as plain data. Back-office entries each name a
 * permission; standalone ones have none. Pages load by dynamic import when their `load` is called,
 * while the checkout brings its own loader.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { appQueryClient } from '@/foundation/backend/query-client'
import { tillProductsQuery } from '@/services/products/till-products'
import type { AreaRoutes } from '@/shared/navigation/area-routes'
import { loadCheckout } from './checkout/load-checkout'

export default {
  backOffice: [
    { path: 'sales', permission: PERMISSIONS.VIEW_SALES, load: () => import('./sales-page') },
    {
      path: 'sales/new',
      permission: PERMISSIONS.CREATE_SALES,
      load: () => import('./new-sale-page'),
      // Starts reading this store's till products early, into the cache of the whole app.
      // `prefetchQuery` doesn't reject, so the promise can be dropped: a failed read is left to
      // the page.
      prefetch: (storeId) => void appQueryClient.prefetchQuery(tillProductsQuery(storeId)),
    },
    {
      path: 'sales/checkout',
      permission: PERMISSIONS.CREATE_SALES,
      load: loadCheckout,
      only: 'top',
    },
    {
      path: 'sales/history',
      permission: PERMISSIONS.VIEW_SALES,
      load: () => import('./history/sales-history-page'),
    },
    {
      path: 'sales/sold-items',
      permission: PERMISSIONS.VIEW_SALES,
      load: () => import('./history/sold-items-page'),
    },
  ],
  standalone: [
    { path: '/transaction-lookup/:transactionId?', load: () => import('./public/transaction-lookup-page') },
    { path: '/payment-success', load: () => import('./public/payment-success-page') },
    { path: '/payment-cancelled', load: () => import('./public/payment-cancelled-page') },
  ],
} satisfies AreaRoutes
