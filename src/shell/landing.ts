/** How long a failed page waits before it leaves for one that works. */
export const ERROR_REDIRECT_SECONDS = 12
export const PULL_REFRESH_THRESHOLD_PX = 72
export const PULL_REFRESH_MAX_PX = 110

const LANDINGS: [permissions: string[], path: string][] = [
  [['all', 'view_dashboard'], '/app/dashboard'],
  [['view_sales', 'create_sales'], '/sales'],
  [['view_inventory'], '/inventory'],
  [['view_customers'], '/customers'],
  [['view_settings'], '/settings'],
]

/** The first page that a list of permissions opens. */
export function getLandingPath(permissions: readonly string[]): string {
  return LANDINGS.find(([any]) => any.some((one) => permissions.includes(one)))?.[1] ?? '/sales'
}

/** The same from the list kept in this browser; for pages that failed and can't ask the session. */
export function getStoredLandingPath(): string {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem('user_permissions') ?? '[]')
    return getLandingPath(Array.isArray(stored) ? stored.map(String) : [])
  } catch {
    return getLandingPath([])
  }
}

/** Where a `redirect` parameter leads: only to a path on this host. */
export function safeRedirect(target: string | null): string | null {
  return target && /^\/(?![/\\])/.test(target) ? target : null
}
