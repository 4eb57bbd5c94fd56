/*
 * These tests drive jobs from enqueueing through claiming, running and settling, and schedules
 * from registration to their next run. Most use `runJobs` to work off what is due and `moveClock`
 * to let hours or days pass at once; a few start a real worker, or claim a job by hand to stop
 * between claim and outcome. They share one backend, so its clock, schedules and error log carry
 * over from test to test, and only the jobs are emptied in between. Each test therefore needs job
 * names of its own.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openShop } from '../../testing/shops.ts'
import { Continuation, defineJob, type JobContext, PermanentFailure, WEEK_OF_ATTEMPTS } from './job.ts'
import { claimJob, followClock, runClaimed } from './queue.ts'
import { registryOf } from './registry.ts'
import { defineSchedule, defineStoreSchedule } from './schedule.ts'
import { startWorker } from './worker.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
// Some tests compare the whole of `app.jobs` or claim whatever comes first, so a row left over
// from one test would disturb the next.
afterEach(async () => {
  vi.restoreAllMocks()
  await backend.database.query('delete from app.jobs')
})
afterAll(() => backend.close())

/**
 * `seen` is filled before `work` is called, so it counts failed attempts too. With the default of
 * 3 attempts, a job that keeps failing leaves three entries.
 */
function counting(name: string, work: (n: number, context: JobContext) => unknown = () => {}, attempts = 3) {
  const seen: number[] = []
  const job = defineJob({
    name,
    attempts,
    payload: z.number(),
    async run(n, context) {
      seen.push(n)
      return work(n, context)
    },
  })
  return { job, seen, run: () => runJobs(backend, { jobs: [job], mayFail: true }) }
}

/**
 * Reads by the source that `enterInLog` writes, `job:` and the job's name, which keeps the entries
 * of other tests out.
 */
const logged = (name: string) =>
  backend.database.query('select message from system_error_logs where source = $1', [`job:${name}`])

test('a job runs once, when it is due, and only if its transaction committed', async () => {
  const { job, seen, run } = counting('test.due')
  // A move by nothing yields the queue's present time. `runAt` has to be reckoned from that, since
  // earlier tests may have moved the clock away from the system's.
  const now = await moveClock(backend, '0 seconds')
  await job.enqueue(backend.database, 1)
  await job.enqueue(backend.database, 2, { runAt: new Date(now.getTime() + 3_600_000) })
  const rolledBack = backend.database.transaction(async (inside) => {
    await job.enqueue(inside, 3)
    throw new Error('rolled back')
  })
  await expect(rolledBack).rejects.toThrow('rolled back')
  await run()
  expect(seen).toEqual([1])
  await moveClock(backend, '1 hour')
  await run()
  expect(seen).toEqual([1, 2])
})

test("an endpoint that hangs holds up neither its store's others nor other stores", async () => {
  const [slow, quick] = [randomUUID(), randomUUID()]
  const done: string[] = []
  const job = defineJob({
    name: 'test.hanging',
    payload: z.object({ endpointId: z.string() }),
    run: async ({ endpointId }, { signal }) => {
      if (endpointId === 'dead') await new Promise((resolve) => signal.addEventListener('abort', resolve))
      done.push(endpointId)
    },
  })
  const enqueue = (storeId: string, endpointId: string) =>
    job.enqueue(backend.database, { endpointId }, { storeId })
  // The 40 hanging jobs are queued first and belong to the same store as 'alive', so that one gets
  // its turn only if they don't use up the store's places.
  for (let count = 0; count < 40; count++) await enqueue(slow, 'dead')
  await enqueue(slow, 'alive')
  await enqueue(quick, 'other')
  const stop = await startWorker(backend, registryOf([job]))
  // The hanging runs add 'dead' as soon as their signal is aborted, so the list is compared before
  // the worker is stopped. Sorting makes the order of finishing irrelevant.
  await vi.waitFor(() => expect(done.sort()).toEqual(['alive', 'other']))
  await stop()
})

test('a service that many stores use and that hangs leaves places for the rest', async () => {
  const stores = Array.from({ length: 30 }, () => randomUUID())
  let passed = 0
  // Bound before the spy is set, so that the mock calls the real clock and not itself.
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + passed)
  const done: string[] = []
  const job = defineJob({
    name: 'test.shared-service',
    payload: z.string(),
    run: async (answer, { signal }) => {
      if (answer === 'none') await new Promise((resolve) => signal.addEventListener('abort', resolve))
      // Makes the run seem at least ten seconds long to whoever measures with `performance.now()`,
      // without the test having to wait.
      if (answer === 'late') passed += 10_000
      done.push(answer)
    },
  })
  const stop = await startWorker(backend, registryOf([job]))
  for (const storeId of stores) await job.enqueue(backend.database, 'late', { storeId })
  // All 30 slow runs must be over before the first hanging job is queued, so that the job already
  // has a record of slow answers by then.
  await vi.waitFor(() => expect(done).toHaveLength(stores.length), { timeout: 10_000 })
  // One hanging job for each of 30 stores: a limit for each store alone would not hold these back.
  // 'at once' comes last and from a store that has nothing else waiting.
  for (const storeId of stores) await job.enqueue(backend.database, 'none', { storeId })
  await job.enqueue(backend.database, 'at once', { storeId: randomUUID() })
  await vi.waitFor(() => expect(done).toContain('at once'), { timeout: 10_000 })
  await stop()
})

test('a failing job is retried after growing delays, then goes to the error log', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { job, seen, run } = counting('test.failing', () => Promise.reject(new Error('down')))
  await job.enqueue(backend.database, 1)
  const attempts = []
  // The first failure sets a delay of 30 seconds, the second one of 60. So the second wait brings
  // attempt 2, the third falls short, the fourth brings attempt 3, and after that the job is gone
  // however long the wait.
  for (const wait of ['0 seconds', '30 seconds', '30 seconds', '30 seconds', '1 day']) {
    await moveClock(backend, wait)
    await run()
    attempts.push(seen.length)
  }
  expect(attempts).toEqual([1, 2, 2, 3, 3])
  expect(await logged(job.name)).toEqual([{ message: 'down' }])
})

test('a job that is tried for a week is in the error log after an hour, once', async () => {
  let isDown = true
  const work = () => (isDown ? Promise.reject(new Error('down')) : undefined)
  const { job, seen, run } = counting('test.patient', work, WEEK_OF_ATTEMPTS)
  await job.enqueue(backend.database, 1)
  const entries = []
  for (let hour = 0; hour < 20; hour++) {
    await run()
    entries.push((await logged(job.name)).length)
    await moveClock(backend, '1 hour')
  }
  // Delays double from 30 seconds and are capped at an hour, so each round makes one attempt.
  // Attempt 8, in the round of hour 7, equals `DEFAULT_ATTEMPTS` and makes the entry: seven rounds
  // without one, then thirteen with the same one.
  expect(entries).toEqual([...Array(7).fill(0), ...Array(13).fill(1)])
  isDown = false
  await run()
  expect(seen).toHaveLength(21)
  expect(await backend.database.query('select from app.jobs')).toEqual([])
})

test('a job that found the disk full runs once there is room, even a day later', async () => {
  // 53100 is PostgreSQL's code for a full disk.
  const full = Object.assign(new Error('could not extend file'), { code: '53100' })
  let isFull = true
  const attempts = new Set<number>()
  const { job, seen, run } = counting('test.full', async (_, { attempt }) => {
    attempts.add(attempt)
    if (isFull) throw full
  })
  await job.enqueue(backend.database, 1)
  for (let hour = 0; hour < 24; hour++) {
    await run()
    await moveClock(backend, '1 hour')
  }
  isFull = false
  await run()
  // 24 hourly failures and one success, although the job allows only 3 attempts: a full disk uses
  // none of them up.
  expect(seen).toHaveLength(25)
  // Later ones ask first whether the work was done without being noted.
  expect([...attempts]).toEqual([1, 2])
  expect(await logged(job.name)).toEqual([])
  expect(await backend.database.query('select from app.jobs')).toEqual([])
})

test('a failure for good is logged even after visitors have filled the error log', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await backend.database.query(
    `insert into system_error_logs (source, message) select 'flood', n from generate_series(1, 500) n`,
  )
  // This entry bears the job's own source. As the test expects 'gone' alone under it, a client's
  // call must leave nothing there.
  await backend.client().rpc('log_system_error', { p_source: 'job:test.flooded', p_message: 'one more' })
  const { job, run } = counting('test.flooded', () => Promise.reject(new PermanentFailure('gone')))
  await job.enqueue(backend.database, 1)
  await run()
  expect(await logged(job.name)).toEqual([{ message: 'gone' }])
})

// The payloads are JSON text. The number 1 is valid, so the handler itself throws; the string
// "one" fails `z.number()` before the handler is reached. Both end on the first of 3 attempts.
test.each([
  ['test.permanent', '1', 'gone'],
  ['test.invalid', '"one"', 'Invalid payload'],
])('%s is given up at once', async (name, payload, message) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { run } = counting(name, () => Promise.reject(new PermanentFailure('gone')))
  await backend.database.query('select app.enqueue($1, $2::text::jsonb)', [name, payload])
  await run()
  expect(await logged(name)).toEqual([{ message: expect.stringContaining(message) }])
  expect(await backend.database.query('select from app.jobs')).toEqual([])
})

test('a key replaces or cancels the waiting job, and waits for the running one', async () => {
  const { database } = backend
  const { job, seen, run } = counting('test.keyed')
  await job.enqueue(database, 1, { key: 'a' })
  await job.enqueue(database, 2, { key: 'a' })
  await job.enqueue(database, 3, { key: 'b' })
  await job.cancel(database, 'b')
  // Claiming by hand leaves job 2 in the state of a running one: 1 was replaced by it and 3 was
  // cancelled. Job 4 can then neither replace it nor start until `runClaimed` has settled it.
  const running = await claimJob(database)
  await job.enqueue(database, 4, { key: 'a' })
  expect(await run()).toEqual([])
  if (running) await runClaimed(backend, registryOf([job]), running)
  await run()
  expect(seen).toEqual([2, 4])
})

test('a job whose lease ran out is claimed again, and its first worker no longer decides about it', async () => {
  const { job } = counting('test.leased')
  await job.enqueue(backend.database, 1)
  const first = await claimJob(backend.database)
  expect(await claimJob(backend.database)).toBeUndefined()
  await moveClock(backend, '61 seconds')
  const second = await claimJob(backend.database)
  // The first worker's run succeeds, but its delete asks for the old lease and matches no row, so
  // the job stays with the second claim.
  if (first) await runClaimed(backend, registryOf([job]), first)
  expect(await backend.database.query('select id, lease from app.jobs')).toEqual([
    { id: first?.id, lease: second?.lease },
  ])
})

test('long work lets other jobs run between its batches', async () => {
  // For 5 and 100 the handler returns false, which is no `Continuation`, so the job is done. The
  // chain from 1 to 5 takes five runs with only 3 attempts allowed, because a continuation resets
  // the count to 0.
  const { job, seen, run } = counting('test.batches', (n) => n < 5 && new Continuation({ payload: n + 1 }))
  await job.enqueue(backend.database, 1)
  await job.enqueue(backend.database, 100)
  await run()
  expect(seen).toEqual([1, 100, 2, 3, 4, 5])
})

test.each(['minute', 'hour', 'day'] as const)(
  'missed runs of a schedule each %s become one',
  async (every) => {
    const schedules = [defineSchedule({ name: `test.${every}`, every, run: async () => {} })]
    // Midnight is a boundary of the minute, the hour and the day alike. The next occurrence is
    // then almost a whole period away, and the first call only registers it.
    await moveClock(backend, { to: '00:00', zone: 'UTC' })
    expect(await runJobs(backend, { schedules })).toEqual([])
    await moveClock(backend, `3 ${every}`)
    expect(await runJobs(backend, { schedules })).toEqual([`test.${every}`])
    expect(await runJobs(backend, { schedules })).toEqual([])
  },
)

test.each(['minute', 'hour', 'day'] as const)(
  'what runs each %s goes on when the clock is put back',
  async (every) => {
    const schedule = defineSchedule({ name: `test.clock-${every}`, every, run: async () => {} })
    const run = () => runJobs(backend, { schedules: [schedule] })
    await run()
    await moveClock(backend, '-30 days')
    // `next_at` now lies about 30 days ahead, more than the two periods that `enqueueIfDue`
    // accepts, so the schedule fires at once and is set anew from the present time.
    expect(await run()).toEqual([schedule.name])
    expect(await run()).toEqual([])
    // Undoes the move for the tests that follow.
    await moveClock(backend, '30 days')
  },
)

test('jobs that were queued while the clock was ahead keep their delay once it is right', async () => {
  const { job, seen, run } = counting('test.ahead')
  const now = await moveClock(backend, '0 seconds')
  await job.enqueue(backend.database, 1)
  await job.enqueue(backend.database, 2, { runAt: new Date(now.getTime() + 3_600_000) })
  // The subquery sees the rows as they were, so both jobs get the same `created_at`: the moved due
  // time of job 1. Their delays are thus nothing and about an hour, under a clock a year ahead.
  await backend.database.query(
    `update app.jobs set run_at = run_at + interval '1 year',
       created_at = (select min(run_at) from app.jobs where name = 'test.ahead') + interval '1 year'
     where name = 'test.ahead'`,
  )
  await run()
  expect(seen).toEqual([])
  await followClock(backend.database)
  // The second call must change nothing: `created_at` is no longer in the future, so job 2 isn't
  // put off again.
  await followClock(backend.database)
  await run()
  expect(seen).toEqual([1])
  await moveClock(backend, '61 minutes')
  await run()
  expect(seen).toEqual([1, 2])
})

test("a daily schedule follows each store's zone", async () => {
  const zones = new Map<string, string>()
  for (const zone of ['Asia/Tokyo', 'Africa/Nairobi', 'Nowhere/Land']) {
    const { id } = await openShop(backend, 'Shop')
    await backend.database.query('update stores set timezone = $2 where id = $1', [id, zone])
    zones.set(id, zone)
  }
  let ran: unknown[] = []
  const run = async (store: string) => ran.push(zones.get(store))
  const schedules = [
    defineStoreSchedule({ name: 'test.morning', at: '07:00', stores: `s.store_name = 'Shop'`, run }),
  ]
  await moveClock(backend, { to: '06:00', zone: 'Asia/Tokyo' })
  // Registers the first occurrence for each store, an hour before Tokyo's is due.
  await runJobs(backend, { schedules })
  // In UTC these mornings come at 22:00, 04:00, 11:00 or 12:00, and 22:00 again, so each step
  // passes just one store's time. The store with the unknown zone is expected to run at New
  // York's.
  for (const [zone, due] of [
    ['Asia/Tokyo', 'Asia/Tokyo'],
    ['Africa/Nairobi', 'Africa/Nairobi'],
    ['America/New_York', 'Nowhere/Land'],
    ['Asia/Tokyo', 'Asia/Tokyo'],
  ] as const) {
    ran = []
    await moveClock(backend, { to: '07:00', zone })
    await runJobs(backend, { schedules })
    expect(ran).toEqual([due])
  }
})
