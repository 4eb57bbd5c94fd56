import { readLocal } from '@/foundation/runtime/local-storage'
import type { AuthUser } from '@/foundation/users/auth-user'

/** The user cached in this browser, or null. */
export function readStoredUser(): AuthUser | null {
  try {
    const user: AuthUser | null = JSON.parse(readLocal('user') ?? 'null')
    return user?.id && Array.isArray(user.stores) ? user : null
  } catch {
    return null
  }
}
