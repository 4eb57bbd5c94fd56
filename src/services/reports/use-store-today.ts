import { useSyncExternalStore } from 'react'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'

const LOOK_AGAIN_MS = 60_000

/** A page that is left open sees the next day begin, as soon as somebody looks at it. */
function watchClock(onChange: () => void): () => void {
  const look = () => {
    if (!document.hidden) onChange()
  }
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
