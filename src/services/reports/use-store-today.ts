import { useSyncExternalStore } from 'react'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

const LOOK_AGAIN_MS = 60_000

/** A page that is left open sees the next day begin, also if the computer was asleep at midnight. */
function watchClock(look: () => void): () => void {
  const timer = setInterval(look, LOOK_AGAIN_MS)
  document.addEventListener('visibilitychange', look)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', look)
  }
}

/** Today in the open store, as forms hold dates. */
export function useStoreToday(): string {
  const timeZone = useStoreTimezone()
  return useSyncExternalStore(watchClock, () => getStoreDay(timeZone))
}
