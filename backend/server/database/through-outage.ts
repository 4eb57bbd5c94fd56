import { setTimeout as sleep } from 'node:timers/promises'

const PAUSE_MS = 500
const LONGEST_MS = 30_000
/** The database was away, took no changes, had no room, held a lock for too long or was told to stop the statement. */
const PASSING = /^(08006|25006|53100|55P03|57014)$/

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
      if (!PASSING.test(Object(error).code) || performance.now() > end) throw error
      await sleep(PAUSE_MS)
    }
  }
}
