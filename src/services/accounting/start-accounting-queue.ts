import { getGlobalStoreContext } from '@/foundation/backend/backend-client'

const FIRST_TICK_MS = 5000
const POSTING_TICK_INTERVAL_MS = 15_000

let timer: ReturnType<typeof setInterval> | undefined

/** Starts the queue once per page load. It runs until the page is closed, and loads only when it is needed. */
export function startAccountingQueue(): void {
  if (timer) return
  const tick = () => {
    // No store is open while nobody is signed in, and the backend would only refuse.
    if (!getGlobalStoreContext()) return
    // Without a connection, the next tick takes it up.
    import('./posting-queue').then(({ runPostingTick }) => runPostingTick()).catch(() => undefined)
  }
  setTimeout(tick, FIRST_TICK_MS)
  timer = setInterval(tick, POSTING_TICK_INTERVAL_MS)
}
