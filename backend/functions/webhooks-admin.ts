/*
 * Creates webhook endpoints for a store, retries one of its events or sends a test event. The
 * caller's right to the store is settled first, then the body is checked against the schema, and
 * only then does the request count towards the store's limit.
 */
import { z } from 'zod'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { createEndpoint } from '../server/webhooks/endpoints.ts'
import { retryEvent, sendTestEvent } from '../server/webhooks/manual-sends.ts'

/**
 * Accepts 'sale.created', but not 'Sale Created' or an empty text.
 */
const eventType = z.string().regex(/^[a-z0-9_.]{1,80}$/)

const request = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('create'),
    id: z.guid().optional(),
    url: z.string(),
    events: z.array(eventType.or(z.literal('*'))),
    enabled: z.boolean().default(true),
  }),
  z.object({ action: z.literal('retry'), event_id: z.guid() }),
  z.object({ action: z.literal('test'), endpoint_id: z.guid(), event_type: eventType }),
])

const webhooksAdmin: EdgeFunction = async (call) => {
  const { backend } = call
  const storeId = await storeOfCaller(call, call.body.store_id, 'manage_settings', 'manage_integrations')
  const body = parseBody(call, request)
  // All three actions draw on the same limit, counted per store and not per person.
  await limit(backend, `webhooks:${storeId}`, 200)
  if (body.action === 'retry') return retryEvent(backend, storeId, body.event_id)
  if (body.action === 'test') return sendTestEvent(backend, storeId, body.endpoint_id, body.event_type)
  return { endpoint: await call.asCaller((inside) => createEndpoint(backend, inside, storeId, body)) }
}

export default webhooksAdmin
