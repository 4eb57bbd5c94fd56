import { matchPath } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { type Loadable, loadable as page } from '@/foundation/runtime/load-page'

/** Stands wherever an area has no pages yet; the area replaces this import. */
const toCome = page(() => import('./frame/area-to-come-page'))
/** The same outside the back office. */
const publicToCome = page(() => import('./public-to-come-page'))

export const SiteIntegrationsPage = publicToCome
export const NotFoundPage = page(() => import('./not-found-page'))

export interface BackOfficePage {
  /** Below `/app/` and, unless said otherwise, at top level too. */
  path: string
  Page: Loadable
  /** None: being signed in is enough. */
  permission?: string
  /** What the top-level path asks for where it differs. */
  topLevelPermission?: string
  only?: 'app' | 'top'
  wholesale?: boolean
}

/** At top level it shares its path with a page of the public site. */
export const INTEGRATIONS_PAGE: BackOfficePage = {
  path: 'integrations',
  permission: PERMISSIONS.VIEW_INTEGRATIONS,
  Page: toCome,
  only: 'app',
}

export const BACK_OFFICE_PAGES: BackOfficePage[] = [
  { path: 'dashboard', permission: PERMISSIONS.VIEW_DASHBOARD, Page: toCome },
  {
    path: 'sales',
    permission: PERMISSIONS.VIEW_SALES,
    Page: page(() => import('@/features/pos/sales-page')),
  },
  {
    path: 'sales/new',
    permission: PERMISSIONS.CREATE_SALES,
    Page: page(() => import('@/features/pos/new-sale-page')),
  },
  {
    path: 'sales/checkout',
    permission: PERMISSIONS.CREATE_SALES,
    Page: page(() => import('@/features/pos/checkout/pos-checkout-page')),
    only: 'top',
  },
  {
    path: 'sales/history',
    permission: PERMISSIONS.VIEW_SALES,
    Page: page(() => import('@/features/pos/history/sales-history-page')),
  },
  {
    path: 'sales/sold-items',
    permission: PERMISSIONS.VIEW_SALES,
    Page: page(() => import('@/features/pos/history/sold-items-page')),
  },
  {
    path: 'inventory',
    permission: PERMISSIONS.VIEW_INVENTORY,
    Page: page(() => import('@/features/inventory/inventory-page')),
  },
  {
    path: 'inventory/bulk-edit',
    permission: PERMISSIONS.MANAGE_INVENTORY,
    Page: page(() => import('@/features/inventory/bulk/bulk-edit-page')),
  },
  {
    path: 'categories',
    permission: PERMISSIONS.MANAGE_INVENTORY,
    Page: page(() => import('@/features/taxonomy/categories-page')),
  },
  { path: 'product-specifications', permission: PERMISSIONS.MANAGE_INVENTORY, Page: toCome },
  { path: 'customers', permission: PERMISSIONS.VIEW_CUSTOMERS, Page: toCome },
  { path: 'gift-cards', permission: PERMISSIONS.VIEW_GIFT_CARDS, Page: toCome },
  { path: 'marketing', permission: PERMISSIONS.VIEW_CAMPAIGNS, Page: toCome },
  { path: 'advertisements', permission: PERMISSIONS.VIEW_ADVERTISING, Page: toCome },
  { path: 'marketplace-promos', permission: PERMISSIONS.VIEW_ECOMMERCE, Page: toCome },
  { path: 'ecommerce', permission: PERMISSIONS.VIEW_ECOMMERCE, Page: toCome },
  { path: 'orders', permission: PERMISSIONS.VIEW_ECOMMERCE, Page: toCome },
  { path: 'returns', permission: PERMISSIONS.VIEW_RETURNS, Page: toCome },
  { path: 'returns/new', permission: PERMISSIONS.VIEW_RETURNS, Page: toCome },
  { path: 'collections', permission: PERMISSIONS.VIEW_COLLECTIONS, Page: toCome },
  { path: 'expenses', permission: PERMISSIONS.VIEW_EXPENSES, Page: toCome },
  { path: 'accounting', permission: PERMISSIONS.VIEW_ACCOUNTING, Page: toCome },
  { path: 'reports', permission: PERMISSIONS.VIEW_REPORTS, Page: toCome },
  {
    path: 'analytics',
    permission: PERMISSIONS.VIEW_REPORTS,
    topLevelPermission: PERMISSIONS.VIEW_ANALYTICS,
    Page: toCome,
  },
  {
    path: 'business-health',
    permission: PERMISSIONS.VIEW_CREDIT_SCORES,
    topLevelPermission: PERMISSIONS.VIEW_B2B,
    Page: toCome,
  },
  {
    path: 'settings/*',
    permission: PERMISSIONS.VIEW_SETTINGS,
    Page: page(() => import('@/features/settings/settings-page')),
  },
  { path: 'profile', Page: toCome },
  { path: 'users', permission: PERMISSIONS.VIEW_USERS, Page: toCome },
  INTEGRATIONS_PAGE,
  { path: 'b2b/quotes', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/purchase-orders', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/invoices', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/price-lists', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/buyers', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/approvals', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'b2b/catalogs', permission: PERMISSIONS.VIEW_B2B, Page: toCome, wholesale: true },
  { path: 'procurement', permission: PERMISSIONS.VIEW_SOURCING, Page: toCome },
  { path: 'shopping', permission: PERMISSIONS.VIEW_SOURCING, Page: toCome },
  { path: 'dynamic-pricing', permission: PERMISSIONS.VIEW_PRICING_RULES, Page: toCome },
  { path: 'recommendations', permission: PERMISSIONS.MANAGE_DISCOVERY, Page: toCome },
  { path: 'cms', permission: PERMISSIONS.VIEW_CMS, Page: toCome },
]

/** Redirects of the back office: under `/app/` and at top level. */
export const BACK_OFFICE_REDIRECTS: { path: string; app: string; top: string }[] = [
  {
    path: 'inventory/subcategories',
    app: '/categories?tab=subcategories',
    top: '/categories?tab=subcategories',
  },
  { path: 'sourcing', app: '/procurement', top: '/procurement' },
  { path: 'suppliers', app: '/procurement', top: '/procurement' },
  { path: 'credit-scores', app: '/app/business-health', top: '/business-health' },
]

/** Has a host of its own besides the path below. */
export const DeveloperPortal = publicToCome

/** Pages without the back office's frame. */
export const PUBLIC_PAGES: { path: string; Page: Loadable }[] = [
  { path: '/login', Page: page(() => import('./sign-in/login-page')) },
  { path: '/forgot-password', Page: page(() => import('./sign-in/forgot-password-page')) },
  { path: '/reset-password', Page: page(() => import('./sign-in/reset-password-page')) },
  { path: '/register/owner', Page: page(() => import('./sign-in/register-owner-page')) },
  { path: '/join', Page: page(() => import('./sign-in/join-page')) },
  { path: '/supplier-register', Page: page(() => import('./sign-in/supplier-register-page')) },
  { path: '/unsubscribe', Page: page(() => import('./sign-in/unsubscribe-page')) },
  {
    path: '/transaction-lookup/:transactionId?',
    Page: page(() => import('@/features/pos/public/transaction-lookup-page')),
  },
  { path: '/payment-success', Page: page(() => import('@/features/pos/public/payment-success-page')) },
  { path: '/payment-cancelled', Page: page(() => import('@/features/pos/public/payment-cancelled-page')) },
  { path: '/connect/authorize', Page: publicToCome },
  { path: '/developers/*', Page: DeveloperPortal },
  { path: '/super/*', Page: publicToCome },
  { path: '/accept-invite', Page: publicToCome },
  { path: '/agency/*', Page: publicToCome },
]

export const SellerApplicationPage = page(() => import('./sign-in/seller-application-page'))

/** The public site. Until it exists, "/" leads to the sign-in page on hosts that serve only the application. */
export const SITE_PAGES: { path: string; Page: Loadable }[] = [
  'features',
  'marketplaces',
  'wholesale',
  'agencies',
  'quarro',
  'faq',
  'support',
  'downloads',
  'contact',
  'privacy',
  'terms',
  'refunds',
].map((path) => ({ path, Page: publicToCome }))

/** Fetches a page of the back office before it is drawn. */
export function preloadPage(pathname: string): void {
  const path = pathname.replace(/^\/app(?=\/)/, '')
  const page = BACK_OFFICE_PAGES.find((one) => matchPath(one.path, path))
  page?.Page.load().catch(() => undefined)
}

function preloadLinkedPage({ target }: Event): void {
  const link = target instanceof Element ? target.closest('a') : null
  if (link?.origin === window.location.origin) preloadPage(link.pathname)
}

/** Fetches the page behind a link as soon as someone points at it, so that it is there on the click. */
export function preloadLinkedPages(): () => void {
  document.addEventListener('pointerover', preloadLinkedPage)
  document.addEventListener('focusin', preloadLinkedPage)
  return () => {
    document.removeEventListener('pointerover', preloadLinkedPage)
    document.removeEventListener('focusin', preloadLinkedPage)
  }
}
