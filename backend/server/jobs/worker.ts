import { setMaxListeners } from 'node:events'
import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import type { Database } from '../database/database.ts'
import { isRecord } from '../json.ts'
import { logFailure } from '../log.ts'
import { type ClaimedJob, claimJob, followClock, releaseLeases, runClaimed } from './queue.ts'
import { type Registry, schedulesOf } from './registry.ts'

const POLL_MS = 500
const SCHEDULES_MS = 20_000
const SHUTDOWN_MS = 2000
const CONCURRENCY = 48
/** A backlog of one kind leaves room for the others, one store's for other stores, and one endpoint's for the store's others. */
const CONCURRENCY_PER_NAME = 24
const CONCURRENCY_PER_STORE = 4
const CONCURRENCY_PER_ENDPOINT = 2
/** A service that hangs may be used by many stores: all that was slow last time shares a part of the places. */
const SLOW_MS = 5000
const SLOW_PER_NAME = 12
const SLOW_REMEMBERED = 1000
/** Stores take turns; after this many the round begins again. */
const LONGEST_ROUND = 200

/** How `app.claim_job` knows a job's store and its endpoint. */
const storeKeys = ({ name, store_id }: ClaimedJob) => (store_id ? [`${name} ${store_id}`] : [])
const endpointKeys = ({ name, payload }: ClaimedJob) => {
  const endpoint = isRecord(payload) ? payload.endpointId : undefined
  return typeof endpoint === 'string' ? [`${name} ${endpoint}`] : []
}
/** Whose slowness a job depends on. */
const serviceOf = (job: ClaimedJob) => [...endpointKeys(job), ...storeKeys(job)][0]

/** Names of jobs by the service that was slow last time. */
type SlowServices = Map<string, string>

function noteTime(slowServices: SlowServices, job: ClaimedJob, ms: number): void {
  const service = serviceOf(job)
  if (!service) return
  slowServices.delete(service)
  if (ms < SLOW_MS) return
  slowServices.set(service, job.name)
  const [oldest = ''] = slowServices.keys()
  if (slowServices.size > SLOW_REMEMBERED) slowServices.delete(oldest)
}

/** What runs as many jobs as it may: names, stores, endpoints and slow services. */
function busyKeys(jobs: ClaimedJob[], slowServices: SlowServices): string[] {
  const atLeast = (limit: number, keys: string[]) =>
    keys.filter((key) => keys.filter((otherKey) => otherKey === key).length >= limit)
  const namesOf = (some: ClaimedJob[]) => some.map(({ name }) => name)
  const slowJobs = jobs.filter((job) => slowServices.has(serviceOf(job) ?? ''))
  const slowNames = atLeast(SLOW_PER_NAME, namesOf(slowJobs))
  return [
    ...atLeast(CONCURRENCY_PER_NAME, namesOf(jobs)),
    ...atLeast(CONCURRENCY_PER_STORE, jobs.flatMap(storeKeys)),
    ...atLeast(CONCURRENCY_PER_ENDPOINT, jobs.flatMap(endpointKeys)),
    ...[...slowServices].filter(([, name]) => slowNames.includes(name)).map(([service]) => service),
  ]
}

async function fireSchedules(database: Database, registry: Registry, signal: AbortSignal): Promise<void> {
  let clock: number | undefined
  while (!signal.aborted) {
    await followClock(database, clock)
      .then((now) => {
        clock = now
      })
      .catch((failure) => logFailure('job queue', failure))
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

/** Runs due jobs and fires schedules until the function that it answers is called. */
export async function startWorker(backend: Backend, registry: Registry): Promise<() => Promise<void>> {
  const { database, settings } = backend
  if (!settings.databaseUrl) await releaseLeases(database)
  const shutdown = new AbortController()
  const { signal } = shutdown
  setMaxListeners(CONCURRENCY + 2, signal)
  const runningJobs = new Map<Promise<unknown>, ClaimedJob>()
  const servedKeys = new Set<string>()
  const slowServices: SlowServices = new Map()
  let wake = () => {}
  const busy = () => busyKeys([...runningJobs.values()], slowServices)

  async function claimNext(): Promise<ClaimedJob | undefined> {
    if (runningJobs.size >= CONCURRENCY) return undefined
    const job = servedKeys.size ? await claimJob(database, [...busy(), ...servedKeys]) : undefined
    if (job) return job
    servedKeys.clear()
    return claimJob(database, busy())
  }

  async function startNext(): Promise<boolean> {
    const job = await claimNext()
    if (!job) return false
    if (servedKeys.size >= LONGEST_ROUND) servedKeys.clear()
    for (const key of storeKeys(job)) servedKeys.add(key)
    const began = performance.now()
    const run = runClaimed(backend, registry, job, signal)
      .catch((failure) => logFailure(`job ${job.name}`, failure))
      .finally(() => {
        noteTime(slowServices, job, performance.now() - began)
        runningJobs.delete(run)
        wake()
      })
    runningJobs.set(run, job)
    return true
  }

  async function work(): Promise<void> {
    while (!signal.aborted) {
      const wakeUp = new Promise<void>((resolve) => {
        wake = resolve
      })
      const hasStarted = await startNext().catch((failure) => logFailure('job queue', failure))
      if (!hasStarted) {
        const poll = setTimeout(wake, POLL_MS)
        await wakeUp
        clearTimeout(poll)
      }
      // The embedded database holds the whole process while it works: requests get their turn between jobs.
      await setImmediate()
    }
  }

  const loops = Promise.all([work(), fireSchedules(database, registry, signal)])
  return async () => {
    shutdown.abort()
    wake()
    // What does not end in time is resumed like the job of a crashed process.
    const allEnded = loops.then(() => Promise.all(runningJobs.keys()))
    await Promise.race([allEnded, sleep(SHUTDOWN_MS, undefined, { ref: false })])
  }
}
