import { readLocal } from '@/foundation/runtime/local-storage'
import type { AuthUser } from '@/foundation/users/auth-user'
import { readStoredUser } from '@/foundation/users/stored-user'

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

type Person = Pick<AuthUser, 'permissions' | 'stores'>

/** Where a person begins in a store: by what they may do there, else by their own list. */
export function getUserLandingPath({ permissions, stores }: Person, storeId: string | null): string {
  const active = stores.filter(({ is_active }) => is_active)
  const place = active.find(({ store_id }) => store_id === storeId) ?? active[0]
  if (!place) return getLandingPath(permissions ?? [])
  return getLandingPath(place.role === 'owner' ? ['all'] : place.permissions)
}

/** The same from what this browser keeps; for pages that failed and can't ask the session. */
export function getStoredLandingPath(): string {
  try {
    const user = readStoredUser()
    return user ? getUserLandingPath(user, readLocal('current_store')) : getLandingPath([])
  } catch {
    return getLandingPath([])
  }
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
