import { useSyncExternalStore } from 'react'
import { readLinkSession } from '@/foundation/auth/link-session'
import { backendClient } from '@/foundation/backend/backend-client'
import { appQueryClient } from '@/foundation/backend/query-client'
import { toast } from '@/ui/toast'

interface ShopperSession {
  /** False until the stored session has been read. */
  isReady: boolean
  /** Null for a guest. `shopperProfileQuery(userId)` gives the profile. */
  userId: string | null
}

let session: ShopperSession = { isReady: false, userId: null }
const listeners = new Set<() => void>()
let watching = false

function watchSession() {
  watching = true
  backendClient.auth.onAuthStateChange((_event, current) => {
    const userId = current?.user.id ?? null
    if (session.isReady && session.userId === userId) return
    if (session.isReady) {
      appQueryClient.removeQueries({ queryKey: ['shopper'] })
      // Prices depend on who is asking.
      void appQueryClient.invalidateQueries()
    }
    // A reset link has ended it, and its page needs none.
    if (session.userId && !userId && !readLinkSession()?.isRecovery)
      toast({
        title: 'You are signed out',
        description: 'Your bag, wishlist and orders are in your account.',
      })
    session = { isReady: true, userId }
    for (const listener of listeners) listener()
  })
}

function subscribe(listener: () => void) {
  if (!watching) watchSession()
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Who is shopping. Queries whose key starts with 'shopper' are dropped when that changes. */
export function useShopper(): ShopperSession {
  return useSyncExternalStore(subscribe, () => session)
}
