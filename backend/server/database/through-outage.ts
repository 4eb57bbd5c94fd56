import { setTimeout as sleep } from 'node:timers/promises'
import { DatabaseAway } from './connections.ts'

const PAUSE_MS = 500
const LONGEST_MS = 30_000

/**
 * Notes what has been done outside, such as a mail that was sent, also if the database is away for a moment: it would
 * be done again otherwise. The work must be idempotent.
 */
export async function throughOutage<T>(work: () => Promise<T>): Promise<T> {
  const end = performance.now() + LONGEST_MS
  for (;;) {
    try {
      return await work()
    } catch (error) {
      if (!(error instanceof DatabaseAway) || performance.now() > end) throw error
      await sleep(PAUSE_MS)
    }
  }
}
