/*
 * Reports a staff member's presence while the document is visible, on a timer and on signs of
 * activity. Each trigger ends in `beat`, which drops calls that follow the last report too
 * closely.
 */
import { useEffect } from 'react'
import { recordMerchantPresence } from '@/services/messaging/inbox-service'

const PRESENCE_HEARTBEAT_MS = 45_000
/**
 * Timers are not exact. A tick 44,900 ms after the last beat still passes the 44,000 ms gap;
 * measured against the full 45,000 it would be skipped until the next tick.
 */
const SMALLEST_GAP_MS = PRESENCE_HEARTBEAT_MS - 1000

/** Records that a member of staff has the inbox in view. */
export function useMerchantPresenceHeartbeat(storeId: string, userId: string | undefined): void {
  useEffect(() => {
    if (!userId) return
    let lastBeat = 0
    const beat = () => {
      if (document.visibilityState !== 'visible' || Date.now() - lastBeat < SMALLEST_GAP_MS) return
      // Set before the write, or every mouse movement during it would start another.
      lastBeat = Date.now()
      // A failed write reopens the gap, so the next movement, key or tick tries again.
      recordMerchantPresence(storeId, userId).catch(() => {
        lastBeat = 0
      })
    }
    // Returning to the page reports at once, whatever the gap. Hiding it also lands here, but
    // `beat` then stops at the visibility check.
    const beatNow = () => {
      lastBeat = 0
      beat()
    }
    const listeners = new AbortController()
    const options = { signal: listeners.signal, passive: true }
    document.addEventListener('visibilitychange', beatNow, options)
    window.addEventListener('focus', beatNow, options)
    window.addEventListener('mousemove', beat, options)
    window.addEventListener('keydown', beat, options)
    const interval = setInterval(beat, PRESENCE_HEARTBEAT_MS)
    beat()
    return () => {
      clearInterval(interval)
      listeners.abort()
    }
  }, [storeId, userId])
}
