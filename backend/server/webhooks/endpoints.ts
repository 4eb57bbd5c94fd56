import { randomBytes, randomUUID } from 'node:crypto'
import type { Backend } from '../backend.ts'
import { scopesForEvent } from '../connect/webhook-events.ts'
import type { Queries } from '../database/database.ts'
import { checkAddress } from '../outbound/guarded-fetch.ts'
import { encryptSecret } from '../vault.ts'

export interface NewEndpoint {
  /** Made by whoever may send it again after a lost response. */
  id?: string
  url: string
  events: string[]
  enabled: boolean
  metadata?: Record<string, unknown>
}

/** Returns the new row with its `signing_secret`. Pass a caller's transaction to have it authorised and audited. */
export async function createEndpoint(
  backend: Backend,
  inside: Queries,
  storeId: string,
  endpoint: NewEndpoint,
  secret = `whsec_${randomBytes(32).toString('hex')}`,
) {
  checkAddress(backend, endpoint.url)
  const id = endpoint.id ?? randomUUID()
  const name = `webhook_signing_secret_${id}`
  const [newEndpoint] = await inside.query<{ endpoint: Record<string, unknown> }>(
    'select app.add_webhook_endpoint($1, $2::text::jsonb, $3, $4) as endpoint',
    [storeId, JSON.stringify({ ...endpoint, id }), name, encryptSecret(backend, name, secret)],
  )
  return { ...newEndpoint?.endpoint, id, signing_secret: secret }
}

/** The ids of the endpoints that get events of this type. */
export async function subscribersOf(queries: Queries, storeId: string, type: string): Promise<string[]> {
  const rows = await queries.query<{ id: string }>(
    `select id from webhook_endpoints
     where store_id = $1 and enabled and deleted_at is null and events && array['*', $2::text]
       and not app.withholds_events(id, $3)`,
    [storeId, type, scopesForEvent(type)],
  )
  return rows.map(({ id }) => id)
}
