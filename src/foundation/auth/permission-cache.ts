/**
 * Caches permissions in localStorage for five minutes, one entry per store and user. Writing
 * stamps the entry with the time, reading checks its role and age, and clearing finds entries by
 * their shared prefix. Storage errors are swallowed, so a reader sees them as a miss.
 */
export const PERMISSION_CACHE_PREFIX = 'user_permissions_cache'
export const PERMISSION_CACHE_TTL_MS = 300_000

export interface PermissionCacheEntry {
  storeId: string
  userId: string
  role: string
  permissions: string[]
  timestamp: number
}

const keyOf = (storeId: string, userId: string) => `${PERMISSION_CACHE_PREFIX}_${storeId}_${userId}`

/** With a role, only what was cached for that one: the person may have been given another since. */
export function readPermissionCache(storeId: string, userId: string, role?: string | null): string[] | null {
  try {
    const key = keyOf(storeId, userId)
    const entry: PermissionCacheEntry | null = JSON.parse(localStorage.getItem(key) ?? 'null')
    // Leaving `role` out skips the comparison, but null is compared and so doesn't match an entry
    // written for "cashier".
    if (!entry || (role !== undefined && entry.role !== role)) return null
    if (Date.now() - entry.timestamp <= PERMISSION_CACHE_TTL_MS) return entry.permissions
    localStorage.removeItem(key)
  } catch {}
  return null
}

export function clearPermissionCache(): void {
  try {
    // `Object.keys` returns a finished list, so removing entries inside the loop skips none.
    for (const key of Object.keys(localStorage))
      if (key.startsWith(PERMISSION_CACHE_PREFIX)) localStorage.removeItem(key)
  } catch {}
}

export function writePermissionCache(
  storeId: string,
  userId: string,
  role: string,
  permissions: string[],
): void {
  const entry: PermissionCacheEntry = { storeId, userId, role, permissions, timestamp: Date.now() }
  try {
    localStorage.setItem(keyOf(storeId, userId), JSON.stringify(entry))
  } catch {}
}
