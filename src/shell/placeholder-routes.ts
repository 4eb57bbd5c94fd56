import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

const load = () => import('./frame/area-to-come-page')
const loadStandalone = () => import('./public-to-come-page')

/** Paths whose area isn't built. An entry is ignored as soon as an area's `routes.ts` declares the same path. */
export default {
  backOffice: [
    { path: 'advertisements', permission: PERMISSIONS.VIEW_ADVERTISING, load },
    { path: 'marketplace-promos', permission: PERMISSIONS.VIEW_ECOMMERCE, load },
    { path: 'b2b/quotes', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/purchase-orders', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/invoices', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/price-lists', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/buyers', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/approvals', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'b2b/catalogs', permission: PERMISSIONS.VIEW_B2B, load, wholesale: true },
    { path: 'procurement', permission: PERMISSIONS.VIEW_SOURCING, load },
  ],
  standalone: [
    { path: '/connect/authorize', load: loadStandalone },
    { path: '/developers/*', load: loadStandalone },
    { path: '/accept-invite', load: loadStandalone },
    { path: '/agency/*', load: loadStandalone },
  ],
} satisfies AreaRoutes
