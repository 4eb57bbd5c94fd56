/*
 * Keeps the latest outcome for each store, event type and record in app.klaviyo_activity, and
 * reads back the 100 that changed last. A caller turns a caught error into an outcome with
 * failureOf and hands it to recordActivity.
 */
import { HttpError } from '../edge-function.ts'
import type { Connection } from '../oauth/connection.ts'
import { ProviderError } from '../providers/provider-error.ts'

export interface Outcome {
  status: 'sent' | 'skipped' | 'failed'
  httpStatus?: number | null
  error?: string
  attempts?: number
}

/**
 * Only the message of an HttpError is stored; any other error becomes a general sentence, so its
 * details stay out of the table.
 */
export const failureOf = (error: unknown): Outcome => ({
  status: 'failed',
  httpStatus: error instanceof ProviderError ? error.providerStatus : null,
  error: error instanceof HttpError ? error.message : 'It could not be sent.',
})

export async function recordActivity(
  { backend, storeId }: Connection,
  type: string,
  recordIds: string[],
  outcome: Outcome,
) {
  // The ids travel as one comma-separated text and become one row each, all with the same outcome.
  // An empty list writes nothing. The ids of one call must differ, since PostgreSQL refuses to
  // update a row twice in one statement.
  await backend.database.query(
    `insert into app.klaviyo_activity (store_id, event_type, record_id, status, http_status, error, attempts, updated_at)
     select $1, $2, id, $4, $5, $6, $7, app.now() from unnest(string_to_array($3, ',')::uuid[]) id
     on conflict (store_id, event_type, record_id) do update set status = excluded.status, error = excluded.error,
       http_status = excluded.http_status, attempts = excluded.attempts, updated_at = excluded.updated_at`,
    [
      storeId,
      type,
      recordIds.join(),
      outcome.status,
      outcome.httpStatus ?? null,
      outcome.error ?? null,
      outcome.attempts ?? 1,
    ],
  )
}

export function recentActivity({ backend, storeId }: Connection) {
  return backend.database.query(
    `select event_type, record_id, status, http_status, error, attempts, updated_at
     from app.klaviyo_activity where store_id = $1 order by updated_at desc limit 100`,
    [storeId],
  )
}
