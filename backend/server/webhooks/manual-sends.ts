/*
 * Sends webhooks on request, outside the job queue and its waits. Both functions look up the event
 * or endpoint within the caller's store, then let `deliver` post once and record the attempt, so
 * the outcome is in the answer. A failure here plans no later try.
 */
import { randomUUID } from 'node:crypto'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { deliver } from './deliver.ts'
import { subscribersOf } from './endpoints.ts'

/** Posts an event again, now, to the endpoints that subscribe to its type. */
export async function retryEvent(backend: Backend, storeId: string, eventId: string) {
  const [event] = await backend.database.query<{ type: string }>(
    `select type from webhook_events where store_id = $1 and id = $2 and environment = 'production'`,
    [storeId, eventId],
  )
  if (!event) throw new HttpError('not_found', 'This event no longer exists.', 404)
  const endpoints = await subscribersOf(backend.database, storeId, event.type)
  if (endpoints.length === 0) {
    throw new HttpError('no_subscriber', `No active endpoint is subscribed to ${event.type}.`, 409)
  }
  // A success recorded here makes `deliverJob` skip the event's waiting tries. An entry is null if
  // the event or endpoint has gone meanwhile.
  return { attempts: await Promise.all(endpoints.map((id) => deliver(backend, eventId, id))) }
}

/** Posts a synthetic event to one endpoint, also to a disabled one. */
export async function sendTestEvent(backend: Backend, storeId: string, endpointId: string, type: string) {
  const payload = { id: randomUUID(), test: true, message: `This is a test of ${type}.` }
  // Selecting from the endpoint's row makes ownership part of the insert: another store's endpoint
  // or a deleted one yields no row and records no event.
  const [event] = await backend.database.query<{ id: string }>(
    `insert into webhook_events (store_id, environment, type, payload)
     select store_id, 'test', $3, $4::text::jsonb from webhook_endpoints
     where store_id = $1 and id = $2 and deleted_at is null returning id`,
    [storeId, endpointId, type, JSON.stringify(payload)],
  )
  if (!event) throw new HttpError('not_found', 'This endpoint no longer exists.', 404)
  return { ...(await deliver(backend, event.id, endpointId)), event_id: event.id }
}
