/*
 * Compares the signed-in person with the last one seen and refetches the stores on a difference.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { useStore } from '@/foundation/store/use-store'

/** Refetches the stores when another person signs in, or the same one again. */
export function StoreRefreshOnUserChange({ children }: { children: ReactNode }) {
  const { isInitialized, isAuthenticated, user } = useAuth()
  const { refreshStores } = useStore()
  const lastKey = useRef<string | null>(null)

  useEffect(() => {
    if (!isInitialized) return
    // Sign-out makes the key null, so the same email refetches at the next sign-in, but a new user
    // object alone doesn't.
    const key = isAuthenticated && user ? user.email || user.id : null
    if (key === lastKey.current) return
    lastKey.current = key
    if (user) void refreshStores(user)
  }, [isInitialized, isAuthenticated, user, refreshStores])
  return children
}
