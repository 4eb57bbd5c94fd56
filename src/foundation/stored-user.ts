import type { AuthUser } from '@/foundation/auth-user'
import { readLocal } from '@/foundation/local-storage'

/** The signed-in person as this browser remembers them, or null. */
export function readStoredUser(): AuthUser | null {
  try {
    const user: AuthUser | null = JSON.parse(readLocal('user') ?? 'null')
    return user?.id && Array.isArray(user.stores) ? user : null
  } catch {
    return null
  }
}
