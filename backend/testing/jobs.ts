import type { Backend } from '../server/backend.ts'
import type { StoreEvent } from '../server/events/store-events.ts'
import type { Job } from '../server/jobs/job.ts'
import { claimJob, runClaimed } from '../server/jobs/queue.ts'
import { discoverJobs, registryOf, schedulesOf } from '../server/jobs/registry.ts'
import type { Schedule } from '../server/jobs/schedule.ts'

const RECORDER = 'test.recorder'

let discovered: Promise<Job[]> | undefined

async function registryWith(extra: Job[]) {
  discovered ??= discoverJobs()
  return registryOf([...(await discovered), ...extra])
}

interface RunOptions {
  /** Only these schedules fire, so that no test depends on those of another area. */
  schedules?: Schedule[]
  /** Jobs that no `*.jobs.ts` exports. */
  jobs?: Job[]
  /** A job that throws fails the test, unless this is set. */
  mayFail?: boolean
}

/** Runs what is due, and what that enqueues, one job after the other. Returns the names of what ran. */
export async function runJobs(
  backend: Backend,
  { schedules = [], jobs = [], mayFail = false }: RunOptions = {},
): Promise<string[]> {
  const { database } = backend
  const registry = await registryWith([...schedules, ...jobs])
  for (const schedule of schedules) {
    await schedule.register(database)
    await schedule.enqueueIfDue(database)
  }
  const jobNames: string[] = []
  for (;;) {
    const job = await claimJob(database, [RECORDER])
    if (!job) return jobNames
    jobNames.push(job.name)
    const failure = await runClaimed(backend, registry, job)
    if (failure && !mayFail) throw new Error(`${job.name} failed: ${failure.message}`, { cause: failure })
  }
}

/**
 * Moves `app.now()` forward for the rest of the test file: by an interval such as '2 hours', or to the next time
 * that a zone's clocks show a time of day. `now()` and `Date` stay as they are. Returns the new time.
 */
export async function moveClock(
  { database }: Backend,
  move: string | { to: string; zone: string },
): Promise<Date> {
  for (const schedule of schedulesOf(await registryWith([]))) await schedule.register(database)
  const [target, values] =
    typeof move === 'string'
      ? ['app.now() + $1::text::interval', [move]]
      : [`app.next_occurrence('day', $1::text::time, $2)`, [move.to, move.zone]]
  const [clock] = await database.query<{ now: string; seconds: number }>(
    `select ${target} as now, extract(epoch from ${target} - now()) as seconds`,
    values,
  )
  if (!clock) throw new Error('the clock was not read')
  await database.query(
    `create or replace function app.now() returns timestamptz language sql stable
     as $$ select now() + interval '${clock.seconds} seconds' $$`,
  )
  return new Date(clock.now)
}

/** Subscribes to every event of every store. The answer takes the events emitted since it was last called. */
export async function recordEvents({ database }: Backend): Promise<() => Promise<StoreEvent[]>> {
  await database.query(`select app.consumes($1, $$select id, '*' from stores$$)`, [RECORDER])
  return async () => {
    const rows = await database.query<{ payload: StoreEvent }>(
      `with taken as (delete from app.jobs where name = $1 returning id, payload)
       select payload from taken order by id`,
      [RECORDER],
    )
    return rows.map((row) => row.payload)
  }
}
