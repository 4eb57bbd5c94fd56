/*
 * Lists a store's live app connections and ends them. Listing needs a store member, while ending
 * accepts either a member or the application itself. Both sides then pass through the same lookup
 * before the key pair is revoked.
 */
import * as z from 'zod'
import { revokeKeyPair } from '../api-keys/key-pairs.ts'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import type { Fields } from '../json.ts'
import { requireMember } from '../public/member.ts'
import { authenticateClient } from './clients.ts'

const revokeSchema = z.object({ store_id: z.guid(), pair_id: z.guid(), client_id: z.string() })

/** The apps that hold a key pair of the store. */
export async function listConnections(backend: Backend, request: Request, storeId: string | undefined) {
  await requireMember(backend, request, storeId, 'manage_api_keys', 'view_integrations')
  // In Postgres, greatest ignores nulls, so a use recorded on either the session or one of its
  // keys is enough to give a time.
  const sessions = await backend.database.query(
    `select s.session_id, s.pair_id, s.client_id, a.name as client_name, a.logo_url as client_logo_url, a.is_active,
       to_json(coalesce(s.scopes, '{}')) as scopes, s.environment, s.connected_at,
       greatest(s.last_used_at, (select max(k.last_used_at) from api_keys k where k.pair_id = s.pair_id)) as last_used_at,
       exists (select from webhook_endpoints e where e.store_id = s.store_id and e.id = s.webhook_endpoint_id
         and e.deleted_at is null) as receives_events
     from mv_connect_sessions s join mv_connect_clients a using (client_id)
     where s.store_id = $1 and s.revoked_at is null order by s.connected_at desc`,
    [storeId],
  )
  return { sessions }
}

/** Ends a connection for the application or the merchant. The recorded reason follows who proved themselves. */
export async function revoke(backend: Backend, request: Request, body: Fields) {
  // The presence of the field decides, not its value, so a wrong secret is refused instead of
  // falling back to the member check.
  const byApplication = 'client_secret' in body
  if (byApplication) await authenticateClient(backend, body)
  else await requireMember(backend, request, body.store_id, 'manage_api_keys')

  const { store_id, pair_id, client_id } = parseBody({ body }, revokeSchema)
  // For an application, client_id is the one just authenticated, so matching all three values
  // confines it to its own connections. A pair of another app gives the same 404 as an unknown
  // pair.
  const connections = await backend.database.query(
    'select from mv_connect_sessions where store_id = $1 and pair_id = $2 and client_id = $3',
    [store_id, pair_id, client_id],
  )
  if (!connections.length) throw new HttpError('not_found', 'This app is not connected.', 404)
  const reason = byApplication ? 'user_disconnected' : 'merchant_disconnected'
  return { success: await revokeKeyPair(backend.database, store_id, pair_id, reason) }
}
