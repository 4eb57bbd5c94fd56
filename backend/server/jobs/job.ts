import type { z } from 'zod'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'

/** What a handler is given for one attempt. */
export interface JobContext {
  backend: Backend
  /** The same for every attempt: an idempotency key for what the job sends or writes. */
  jobId: number
  storeId: string | null
  enqueuedAt: Date
  /** The queue's clock, which tests move. Use it in place of `new Date()`, and `app.now()` in SQL. */
  now: Date
  /** Counts from 1. */
  attempt: number
  isLastAttempt: boolean
  /** Aborted when the process shuts down or the job's lease is lost. */
  signal: AbortSignal
}

export interface JobOptions {
  /** Unique, and stored with waiting jobs: "area.what-it-does". */
  name: string
  /** How often it is tried; 8 by default, which spans about an hour. */
  attempts?: number
}

export interface EnqueueOptions {
  runAt?: Date | string
  /** Replaces a job of this key that has not started; jobs of one key never run at the same time. */
  key?: string
  /** The job is deleted with this store, and its failure is logged under it. */
  storeId?: string
}

export const DEFAULT_ATTEMPTS = 8
/** About a week, at an hour between the later attempts: for what an outage elsewhere must not lose. */
export const WEEK_OF_ATTEMPTS = 175

/** A permanent failure: retrying won't help. */
export class PermanentFailure extends Error {}

/** Returned by a handler that has more to do: it runs again, after the jobs that are due by then. */
export class Continuation {
  constructor(readonly next: { payload?: unknown; afterSeconds?: number } = {}) {}
}

export class Job<Payload = unknown> {
  readonly name: string
  readonly attempts: number

  constructor(
    options: JobOptions,
    readonly run: (payload: unknown, context: JobContext) => Promise<unknown>,
  ) {
    this.name = options.name
    this.attempts = options.attempts ?? DEFAULT_ATTEMPTS
  }

  /** Pass the transaction of the change that causes the job, so that both are committed or neither. */
  async enqueue(inside: Queries, payload: Payload, { runAt, key, storeId }: EnqueueOptions = {}) {
    await inside.query('select app.enqueue($1, $2::text::jsonb, $3::text::timestamptz, $4, $5)', [
      this.name,
      JSON.stringify(payload),
      runAt ? new Date(runAt).toISOString() : null,
      key ?? null,
      storeId ?? null,
    ])
  }

  async cancel(inside: Queries, key: string) {
    await inside.query('select app.cancel_job($1, $2)', [this.name, key])
  }
}

/** A job runs at least once: a crash after its work and before its row is deleted runs it again. */
export function defineJob<Schema extends z.ZodType>(
  definition: JobOptions & {
    payload: Schema
    run(payload: z.output<Schema>, context: JobContext): Promise<unknown>
  },
): Job<z.input<Schema>> {
  return new Job(definition, async (stored, context) => {
    const payload = definition.payload.safeParse(stored)
    if (payload.success) return definition.run(payload.data, context)
    const faults = payload.error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`)
    throw new PermanentFailure(`Invalid payload (${faults.join('; ')})`)
  })
}
