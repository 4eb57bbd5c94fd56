import { readOpenStoreId } from '@/foundation/store/open-store'
import { readStoredUser } from '@/foundation/users/stored-user'

/** How long a failed page waits before it leaves for one that works. */
export const ERROR_REDIRECT_SECONDS = 12
export const PULL_REFRESH_THRESHOLD_PX = 72
export const PULL_REFRESH_MAX_PX = 110

/** Every permission that opens a page, with that page; the first that somebody holds is where they begin. */
export const LANDINGS: Record<string, string> = {
  all: '/app/dashboard',
  view_dashboard: '/app/dashboard',
  view_sales: '/sales',
  create_sales: '/sales/new',
  view_inventory: '/inventory',
  view_customers: '/customers',
  view_ecommerce: '/orders',
  view_returns: '/returns',
  view_accounting: '/accounting',
  view_expenses: '/expenses',
  view_collections: '/collections',
  view_reports: '/reports',
  view_analytics: '/analytics',
  view_campaigns: '/marketing',
  view_gift_cards: '/gift-cards',
  view_cms: '/cms',
  view_pricing_rules: '/dynamic-pricing',
  view_sourcing: '/procurement',
  manage_inventory: '/categories',
  manage_discovery: '/recommendations',
  view_advertising: '/advertisements',
  view_b2b: '/business-health',
  view_credit_scores: '/app/business-health',
  view_integrations: '/integrations',
  view_users: '/users',
  view_settings: '/settings',
}

/** Tells people whose role opens no page whom to ask. */
export const NO_PAGE_PATH = '/app'

/** The first page that a list of permissions opens. */
export function getLandingPath(permissions: readonly string[]): string {
  return Object.entries(LANDINGS).find(([one]) => permissions.includes(one))?.[1] ?? NO_PAGE_PATH
}

/** The same from what this browser keeps; for pages that failed and can't ask the session. */
export function getStoredLandingPath(): string {
  const { stores = [], permissions } = readStoredUser() ?? {}
  const active = stores.filter(({ is_active }) => is_active)
  const place = active.find(({ store_id }) => store_id === readOpenStoreId()) ?? active[0]
  return getLandingPath(place?.role === 'owner' ? ['all'] : (place?.permissions ?? permissions ?? []))
}

/** Where a `redirect` parameter leads: only to a path on this host. */
export function safeRedirect(target: string | null): string | null {
  // Browsers drop tabs and line breaks from an address, and read "\" as "/".
  const path = target?.replace(/[\t\n\r]/g, '')
  return path && /^\/(?![/\\])/.test(path) ? path : null
}

/** The same for links whose makers encoded the path twice. */
export function requestedPath(target: string | null): string | null {
  try {
    return safeRedirect(target) ?? safeRedirect(decodeURIComponent(target ?? ''))
  } catch {
    return null
  }
}
