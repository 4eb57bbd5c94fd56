import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { serverNow } from '@/foundation/runtime/server-clock'
import { watchClock } from '@/foundation/runtime/watch-clock'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'

/** Somebody who comes back to a page after that long would take its old stock for today's. */
const AWAY_MS = 5 * 60_000

/**
 * Reads the open page's data again once a new day has begun in the store, as it would go on showing yesterday as "Today", and after
 * nobody has looked at it for a while.
 */
export function useNewDay(): void {
  const queryClient = useQueryClient()
  const timeZone = useStoreTimezone()
  const { storeId } = useCurrentStore()
  useEffect(() => {
    if (!storeId) return
    let lookedAt = serverNow()
    return watchClock(async () => {
      // Loaded after the first page, which doesn't wait for it. What fails is asked for again at the next look.
      const periods = await import('@/services/reports/report-periods').catch(() => null)
      if (!periods) return
      const before = periods.getStoreDay(timeZone, { at: lookedAt })
      const wasAway = serverNow() - lookedAt > AWAY_MS
      lookedAt = serverNow()
      if (wasAway || periods.getStoreDay(timeZone) !== before)
        await queryClient.refetchQueries({ type: 'active', stale: true })
    })
  }, [storeId, timeZone, queryClient])
}
