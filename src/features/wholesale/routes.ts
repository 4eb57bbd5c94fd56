/*
 * Builds the wholesale back-office routes from a table of names and page loaders, so that quotes
 * becomes b2b/quotes, all behind the same view permission.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: Object.entries({
    // A function, so the page's code is only requested once load is called.
    quotes: () => import('./orders/quotes-page'),
    'purchase-orders': () => import('./orders/purchase-orders-page'),
    invoices: () => import('./orders/invoices-page'),
    'price-lists': () => import('./prices/price-lists-page'),
    buyers: () => import('./buyers/buyers-page'),
    approvals: () => import('./buyers/approvals-page'),
    catalogs: () => import('./catalogues/catalogues-page'),
  }).map(([name, load]) => ({
    path: `b2b/${name}`,
    permission: PERMISSIONS.VIEW_B2B,
    wholesale: true,
    load,
  })),
} satisfies AreaRoutes
