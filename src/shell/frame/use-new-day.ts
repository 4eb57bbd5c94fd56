import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { serverNow } from '@/foundation/runtime/server-clock'
import { watchClock } from '@/foundation/runtime/watch-clock'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'

/** Reads the open page's data again once a new day has begun in the store: it would go on showing yesterday as "Today". */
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
      lookedAt = serverNow()
      if (periods.getStoreDay(timeZone) !== before)
        await queryClient.refetchQueries({ type: 'active', stale: true })
    })
  }, [storeId, timeZone, queryClient])
}
