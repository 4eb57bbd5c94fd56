import { setMaxListeners } from 'node:events'
import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import { logFailure } from '../log.ts'
import { claimJob, releaseLeases, runClaimed } from './queue.ts'
import { type Registry, schedulesOf } from './registry.ts'

const POLL_MS = 500
const SCHEDULES_MS = 20_000
const SHUTDOWN_MS = 2000
const CONCURRENCY = 12
/** A backlog of one kind, such as webhooks to a slow receiver, leaves room for the others. */
const CONCURRENCY_PER_NAME = 4

/** Runs due jobs and fires schedules until the function that it answers is called. */
export async function startWorker(backend: Backend, registry: Registry): Promise<() => Promise<void>> {
  const { database, settings } = backend
  if (!settings.databaseUrl) await releaseLeases(database)
  const shutdown = new AbortController()
  const { signal } = shutdown
  setMaxListeners(CONCURRENCY + 2, signal)
  const running = new Map<Promise<unknown>, string>()
  let wake = () => {}

  function busyNames(): string[] {
    const names = [...running.values()]
    return names.filter((name) => names.filter((other) => other === name).length >= CONCURRENCY_PER_NAME)
  }

  async function startNext(): Promise<boolean> {
    const claimed = running.size < CONCURRENCY && (await claimJob(database, busyNames()))
    if (!claimed) return false
    const run = runClaimed(backend, registry, claimed, signal)
      .catch((failure) => logFailure(`job ${claimed.name}`, failure))
      .finally(() => {
        running.delete(run)
        wake()
      })
    running.set(run, claimed.name)
    return true
  }

  async function work(): Promise<void> {
    while (!signal.aborted) {
      const woken = new Promise<void>((resolve) => {
        wake = resolve
      })
      const started = await startNext().catch((failure) => logFailure('job queue', failure))
      if (!started) {
        const poll = setTimeout(wake, POLL_MS)
        await woken
        clearTimeout(poll)
      }
      // The embedded database holds the whole process while it works: requests get their turn between jobs.
      await setImmediate()
    }
  }

  async function fireSchedules(): Promise<void> {
    while (!signal.aborted) {
      for (const schedule of schedulesOf(registry)) {
        await schedule
          .register(database)
          .then(() => schedule.enqueueIfDue(database))
          .catch((failure) => logFailure(`schedule ${schedule.name}`, failure))
        await setImmediate()
      }
      await sleep(SCHEDULES_MS, undefined, { signal }).catch(() => {})
    }
  }

  const loops = Promise.all([work(), fireSchedules()])
  return async () => {
    shutdown.abort()
    wake()
    // What does not end in time is resumed like the job of a crashed process.
    const ended = loops.then(() => Promise.all(running.keys()))
    await Promise.race([ended, sleep(SHUTDOWN_MS, undefined, { ref: false })])
  }
}
