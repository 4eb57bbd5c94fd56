/*
 * Trades a one-time code for a pair of API keys. The client is authenticated first; then a single
 * transaction deletes the code's row, settles the scopes, creates the keys and, where the client
 * has a webhook address, an endpoint, and records the session that ties them together. A throw at
 * any step rolls the deletion back too.
 */
import * as z from 'zod'
import { type ConnectTokenResponse, isPublishableScope } from '../../../src/services/connect/protocol.ts'
import type { KeyEnvironment } from '../../../src/services/settings/api-key-format.ts'
import { createKeyPair } from '../api-keys/key-pairs.ts'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import type { Fields } from '../json.ts'
import { sha256 } from '../sha256.ts'
import { createEndpoint } from '../webhooks/endpoints.ts'
import { allowedOf, authenticateClient, requireActive } from './clients.ts'
import { eventsFor } from './webhook-events.ts'

const exchangeSchema = z.object({ code: z.string(), redirect_uri: z.string() })

interface Approval {
  store_id: string
  environment: KeyEnvironment
  scopes: string[]
}

/** Spends the code and makes the connection in one transaction, so a failed exchange can be repeated. */
export async function exchangeCode(backend: Backend, body: Fields): Promise<ConnectTokenResponse> {
  const client = requireActive(await authenticateClient(backend, body))
  const { client_id, webhook_url } = client
  const { code, redirect_uri } = parseBody({ body }, exchangeSchema)

  return backend.database.transaction(async (inside) => {
    // The delete is also the check: of two simultaneous exchanges, the second waits for the first
    // one's row lock and, once that commits, finds no row. A wrong client or redirect address
    // matches nothing and so leaves the code unspent.
    const [approval] = await inside.query<Approval>(
      `delete from app.connect_codes
       where code_hash = $1 and client_id = $2 and redirect_uri = $3 and expires_at > app.now()
       returning store_id, environment, to_json(scopes) as scopes`,
      [sha256(code), client_id, redirect_uri],
    )
    if (!approval)
      throw new HttpError(
        'invalid_grant',
        'The code is expired, already used, or was issued for another client or redirect address.',
      )
    const { store_id, environment } = approval
    // From here on this list counts, not the approval's: the keys, the events, the session and the
    // answer all take it.
    const scopes = allowedOf(client, approval.scopes)
    const { pair_id, secret_key, publishable_key } = await createKeyPair(inside, store_id, environment, {
      scopes: { secret: scopes, publishable: scopes.filter(isPublishableScope) },
      source: client_id,
    })
    // Comes after the key pair because its metadata holds `pair_id`. Without an address the
    // session stores null and the JSON answer has no `webhook_signing_secret`.
    const endpoint = webhook_url
      ? await createEndpoint(backend, inside, store_id, {
          url: webhook_url,
          events: eventsFor(scopes, client.webhook_events),
          enabled: true,
          metadata: { client_id, pair_id },
        })
      : undefined
    // The scopes travel as one string, so ['a', 'b'] is sent as 'a b' and split into {a,b}; a
    // scope must not contain a space.
    await inside.query(
      `insert into mv_connect_sessions (store_id, client_id, pair_id, environment, scopes, webhook_endpoint_id)
       values ($1, $2, $3, $4, string_to_array($5, ' '), $6)`,
      [store_id, client_id, pair_id, environment, scopes.join(' '), endpoint?.id ?? null],
    )
    return {
      sk: secret_key.api_key,
      pk: publishable_key.api_key,
      pair_id,
      store_id,
      environment,
      scopes,
      client_id,
      webhook_signing_secret: endpoint?.signing_secret,
    }
  })
}
