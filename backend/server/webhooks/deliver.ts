import { createHmac, randomUUID } from 'node:crypto'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { throughOutage } from '../database/through-outage.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { OutboundError } from '../outbound/outbound-error.ts'
import { readSecret } from '../vault.ts'

const KEPT_CHARACTERS = 4000
/** An outage; single events may also fail by themselves. */
export const FAILURES_OF_OUTAGE = 3

export interface Attempt {
  success: boolean
  status_code: number | null
  response_body: string | null
}

interface Target {
  url: string
  secret_vault_id: string | null
  body: string
}

const failedAttempt = (reason: string): Attempt => ({
  success: false,
  status_code: null,
  response_body: reason,
})

async function post(backend: Backend, { url, secret_vault_id, body }: Target): Promise<Attempt> {
  const secret = await readSecret(backend, secret_vault_id)
  if (!secret) return failedAttempt('The signing secret is no longer available. Create the endpoint again.')
  const timestamp = Math.floor(Date.now() / 1000)
  const signature = createHmac('sha256', secret).update(`${timestamp}.${body}`).digest('hex')
  try {
    const response = await guardedFetch(backend, url, {
      headers: {
        'content-type': 'application/json',
        'X-Brellix-Signature': `t=${timestamp},v1=${signature}`,
      },
      body,
    })
    // PostgreSQL's text can't hold NUL.
    const text = (await response.text()).slice(0, KEPT_CHARACTERS).replaceAll('\0', '')
    return { success: response.ok, status_code: response.status, response_body: text || null }
  } catch (error) {
    if (error instanceof OutboundError) return failedAttempt(error.message)
    throw error
  }
}

/** Posts an event to an endpoint once and records the attempt. Null if either of them is gone. */
export async function deliver(
  backend: Backend,
  eventId: string,
  endpointId: string,
): Promise<Attempt | null> {
  const { database } = backend
  const [target] = await database.query<Target>(
    `select p.url, p.secret_vault_id, json_build_object('id', e.id, 'type', e.type, 'store_id', e.store_id,
       'environment', e.environment, 'created_at', e.created_at, 'data', e.payload)::text as body
     from webhook_events e join webhook_endpoints p on p.store_id = e.store_id where e.id = $1 and p.id = $2`,
    [eventId, endpointId],
  )
  if (!target) return null
  const began = performance.now()
  const attempt = await post(backend, target)
  const latency = Math.round(performance.now() - began)
  const id = randomUUID()
  const record = async (inside: Queries) => {
    const [earlierDelivery] = await inside.query('select from webhook_deliveries where id = $1', [id])
    if (earlierDelivery) return
    // The endpoint's row lock also keeps two attempts from taking the same number.
    const [endpoint] = await inside.query<{ consecutive_failures: number; last_success: string | null }>(
      `select consecutive_failures, last_success_at::text as last_success from webhook_endpoints
       where id = $1 for update`,
      [endpointId],
    )
    await inside.query(
      `update webhook_endpoints set ${
        attempt.success
          ? 'last_success_at = app.now(), consecutive_failures = 0'
          : 'last_failure_at = app.now(), consecutive_failures = consecutive_failures + 1'
      } where id = $1`,
      [endpointId],
    )
    await inside.query(
      `insert into webhook_deliveries (id, store_id, event_id, endpoint_id, attempt_number, status_code,
         response_body, latency_ms, success, attempted_at)
       select $7, e.store_id, e.id, $2, 1 + (select count(*) from webhook_deliveries d
         where d.store_id = e.store_id and d.event_id = e.id and d.endpoint_id = $2), $3, $4, $5, $6, app.now()
       from webhook_events e where e.id = $1`,
      [eventId, endpointId, attempt.status_code, attempt.response_body, latency, attempt.success, id],
    )
    // The receiver is back, but the next try of what it missed may be a day away. It is one more, not one of the twelve: a
    // receiver that is only overloaded will refuse most of them again. What it refused before its last success isn't brought
    // forward: it would be tried again and again, for ever.
    if (attempt.success && endpoint && endpoint.consecutive_failures > FAILURES_OF_OUTAGE)
      await inside.query(
        `update app.jobs set run_at = app.now(),
           payload = payload || jsonb_build_object('failures', (payload ->> 'failures')::integer - 1)
         where name = 'webhooks.deliver' and lease is null and run_at > app.now() + interval '1 hour'
           and payload ->> 'endpointId' = $1 and created_at > coalesce($2::text::timestamptz, '-infinity')`,
        [endpointId, endpoint.last_success],
      )
  }
  await throughOutage(() => database.transaction(record))
  return attempt
}
