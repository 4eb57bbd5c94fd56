import { useSyncExternalStore } from 'react'
import { watchClock } from '@/foundation/runtime/watch-clock'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

/** Today in the open store, as forms hold dates. */
export function useStoreToday(): string {
  const timeZone = useStoreTimezone()
  return useSyncExternalStore(watchClock, () => getStoreDay(timeZone))
}
