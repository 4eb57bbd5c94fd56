import { z } from 'zod'
import type { Queries } from '../database/database.ts'
import { defineJob, type JobContext, type JobOptions, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'

const storeEvent = z.object({
  /** The same for every consumer and every attempt. */
  id: z.string(),
  type: z.string(),
  store_id: z.string(),
  created_at: z.string(),
  payload: z.record(z.string(), z.unknown()),
})

export type StoreEvent = z.infer<typeof storeEvent>

/** Pass the transaction that makes the change. */
export async function emit(
  inside: Queries,
  storeId: string,
  type: string,
  payload: StoreEvent['payload'],
): Promise<void> {
  await inside.query('select app.emit($1, $2, $3::text::jsonb)', [storeId, type, JSON.stringify(payload)])
}

/**
 * Gets the events that `app.consumes` subscribes this name to: after their commit, at least once, and not
 * always in order.
 */
export function defineConsumer(
  definition: JobOptions & { run(event: StoreEvent, context: JobContext): Promise<unknown> },
) {
  return defineJob({ attempts: WEEK_OF_ATTEMPTS, ...definition, payload: storeEvent })
}
