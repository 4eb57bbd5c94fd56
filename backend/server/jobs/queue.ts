import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { isDiskFull } from '../database/room.ts'
import { throughOutage } from '../database/through-outage.ts'
import { logFailure } from '../log.ts'
import { Continuation, DEFAULT_ATTEMPTS, PermanentFailure } from './job.ts'
import type { Registry } from './registry.ts'

const LEASE_SECONDS = 60
const RENEW_MS = 15_000
const FIRST_RETRY_SECONDS = 30
const LONGEST_RETRY_SECONDS = 3600
/** A job that was interrupted on its last attempt is resumed, but one that kills the process not for ever. */
const SPARE_ATTEMPTS = 3
const DISK_FULL_RETRY_SECONDS = 60

export interface ClaimedJob {
  id: number
  name: string
  payload: unknown
  store_id: string | null
  lease: string
  attempts: number
  created_at: string
  now: string
}

export async function claimJob(database: Queries, busy: string[] = []): Promise<ClaimedJob | undefined> {
  const [job] = await database.query<ClaimedJob>(
    'select *, app.now() as now from app.claim_job($1::text::jsonb, $2)',
    [JSON.stringify(busy), LEASE_SECONDS],
  )
  return job
}

/** For the embedded database, where no other process can hold a lease: interrupted jobs are due at once. */
export async function releaseLeases(database: Queries): Promise<void> {
  await database.query('update app.jobs set lease = null, run_at = created_at where lease is not null')
}

/**
 * Jobs that were queued while the clock was ahead would wait for that time to come round: they keep their delay instead.
 * That is looked for when the clock stands before `lastSeen`, and answers where it stands.
 */
export async function followClock(database: Queries, lastSeen = Infinity): Promise<number> {
  const [{ now = lastSeen } = {}] = await database.query<{ now: number }>(
    'select extract(epoch from app.now())::float as now',
  )
  if (now < lastSeen)
    await database.query(
      `update app.jobs set run_at = app.now() + (run_at - created_at), created_at = app.now()
       where run_at > app.now() + interval '1 minute' and created_at between app.now() + interval '1 minute' and run_at`,
    )
  return now
}

/** Runs a claimed job and records how it ended. Returns what the handler threw, if it did. */
export async function runClaimed(
  backend: Backend,
  registry: Registry,
  claimedJob: ClaimedJob,
  shutdown?: AbortSignal,
): Promise<Error | undefined> {
  const { database } = backend
  const job = registry.get(claimedJob.name)
  const allowedAttempts = job?.attempts ?? DEFAULT_ATTEMPTS
  const isLastAttempt = claimedJob.attempts >= allowedAttempts
  const abort = new AbortController()
  const stop = () => abort.abort()
  shutdown?.addEventListener('abort', stop)
  const renewal = setInterval(() => {
    renewLease(database, claimedJob).then((held) => held || stop(), stop)
  }, RENEW_MS)

  let result: unknown
  let failure: Error | undefined
  try {
    if (claimedJob.attempts > allowedAttempts + SPARE_ATTEMPTS)
      throw new Error('The job was interrupted too often')
    // During an update another process may know the job already, so this is worth a retry.
    if (!job) throw new Error(`No job is named ${claimedJob.name}`)
    result = await job.run(claimedJob.payload, {
      backend,
      jobId: claimedJob.id,
      storeId: claimedJob.store_id,
      enqueuedAt: new Date(claimedJob.created_at),
      now: new Date(claimedJob.now),
      attempt: claimedJob.attempts,
      isLastAttempt,
      signal: abort.signal,
    })
  } catch (thrownError) {
    failure =
      thrownError instanceof Error ? thrownError : new Error('The job threw something that is no error')
  } finally {
    clearInterval(renewal)
    shutdown?.removeEventListener('abort', stop)
  }

  await throughOutage(() => settle(database, claimedJob, { result, failure, isLastAttempt, shutdown }))
  return failure
}

interface Outcome {
  result: unknown
  failure: Error | undefined
  isLastAttempt: boolean
  shutdown: AbortSignal | undefined
}

async function settle(
  database: Queries,
  claimed: ClaimedJob,
  { result, failure, isLastAttempt, shutdown }: Outcome,
): Promise<void> {
  if (result instanceof Continuation) {
    const { payload = claimed.payload, afterSeconds = 0 } = result.next
    await putBack(database, claimed, { afterSeconds, attempts: 0, payload })
  } else if (!failure) await remove(database, claimed)
  else if (shutdown?.aborted)
    await putBack(database, claimed, { afterSeconds: 0, attempts: claimed.attempts - 1 })
  else if (isDiskFull(failure))
    // That may last for a night, and what was to be done is still due afterwards. It may also have been done without being
    // noted, which a job finds out on its second attempt.
    await putBack(database, claimed, {
      afterSeconds: DISK_FULL_RETRY_SECONDS,
      attempts: Math.max(1, claimed.attempts - 1),
      failure,
    })
  else if (isLastAttempt || failure instanceof PermanentFailure) await giveUp(database, claimed, failure)
  else {
    // Some go on for a week, and operators may be able to help, as where the mail server refuses its password.
    if (claimed.attempts === DEFAULT_ATTEMPTS) await enterInLog(database, claimed, failure)
    const afterSeconds = retryDelay(claimed.attempts, failure)
    await putBack(database, claimed, { afterSeconds, attempts: claimed.attempts, failure })
  }
}

/** Doubles with each attempt, and is never shorter than the `retryAfter` seconds that an error asks for. */
function retryDelay(attempt: number, failure: Error): number {
  const requestedSeconds = 'retryAfter' in failure ? Number(failure.retryAfter) || 0 : 0
  return Math.min(LONGEST_RETRY_SECONDS, Math.max(requestedSeconds, FIRST_RETRY_SECONDS * 2 ** (attempt - 1)))
}

/** PostgreSQL rejects NUL in text, and an error may quote a remote server's response. */
const messageOf = (failure: Error) => failure.message.replaceAll('\0', '').slice(0, 1000)

async function renewLease(database: Queries, { id, lease }: ClaimedJob): Promise<boolean> {
  const heldJobs = await database.query(
    `update app.jobs set run_at = app.now() + make_interval(secs => $3)
     where id = $1 and lease = $2 returning id`,
    [id, lease, LEASE_SECONDS],
  )
  return heldJobs.length > 0
}

async function remove(database: Queries, { id, lease }: ClaimedJob): Promise<void> {
  await database.query('delete from app.jobs where id = $1 and lease = $2', [id, lease])
}

async function putBack(
  database: Queries,
  { id, lease }: ClaimedJob,
  next: { afterSeconds: number; attempts: number; payload?: unknown; failure?: Error },
): Promise<void> {
  await database.query(
    `update app.jobs set lease = null, run_at = app.now() + make_interval(secs => $3), attempts = $4,
       payload = coalesce($5::text::jsonb, payload), last_error = $6
     where id = $1 and lease = $2`,
    [
      id,
      lease,
      next.afterSeconds,
      next.attempts,
      JSON.stringify(next.payload) ?? null,
      next.failure ? messageOf(next.failure) : null,
    ],
  )
}

/** The payload stays out of the log: it may hold a customer's details or a link that signs somebody in. */
async function enterInLog(
  database: Queries,
  { id, lease }: ClaimedJob,
  failure: Error,
  isOver = false,
): Promise<void> {
  const job = 'from app.jobs where id = $1 and lease = $2'
  await database.query(
    `with failed as (${isOver ? `delete ${job} returning *` : `select * ${job}`})
     select log_system_error('job:' || name, $3, 'job_failed',
       jsonb_build_object('job_id', id, 'attempts', attempts, 'enqueued_at', created_at), store_id)
     from failed`,
    [id, lease, messageOf(failure)],
  )
}

async function giveUp(database: Queries, claimed: ClaimedJob, failure: Error): Promise<void> {
  logFailure(`job ${claimed.name}`, failure)
  await enterInLog(database, claimed, failure, true)
}
