/*
 * Decides whether a request's API key may do what an endpoint needs, and for which store. One
 * query finds the key by its hash together with its store and any connected app; the checks then
 * go from the key itself to the store, type, scope and environment, and the first failure throws.
 * Only a request that passes them all is counted against the store's limits and marks the key as
 * used.
 */
import type { KeyEnvironment, KeyType } from '../../../src/services/settings/api-key-format.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { requestCounterOf } from '../limits/request-counter.ts'
import { sha256 } from '../sha256.ts'

interface Needs {
  /** `secret` refuses publishable keys. */
  kind: KeyType
  /**
   * A single scope, which the key must hold by exact name.
   */
  scope: string
  /** The environments whose data the endpoint can keep apart. */
  environments: KeyEnvironment[]
}

interface StoredKey {
  id: string
  store_id: string
  environment: KeyEnvironment
  key_type: string
  /**
   * For a connected app's key, only those that the app is still allowed, so narrowing the app
   * takes effect on keys already issued.
   */
  scopes: string[]
  /**
   * True when the store is inactive or its merchant is suspended.
   */
  is_closed: boolean
  is_of_app: boolean
}

/** Checks the request's bearer key. The endpoint must confine itself to the store and environment that it returns. */
export async function verifyApiKey({ database }: Backend, request: Request, needs: Needs) {
  const text = request.headers.get('authorization')?.match(/^Bearer\s+(\S+)$/i)?.[1] ?? ''
  // Nulls lean towards access: a key without an expiry doesn't expire, and one without an app
  // passes the app's check. An app that is switched off makes its keys disappear from the result,
  // as if revoked.
  const [key] = await database.query<StoredKey>(
    `select k.id, k.store_id, k.environment, k.key_type, c.client_id is not null as is_of_app,
       to_json(array(select one from unnest(k.scopes) one where c.client_id is null or one = any (c.allowed_scopes))) as scopes,
       s.is_active is false or exists (select from app.merchant_stores m where m.id = s.id and m.is_suspended) as is_closed
     from api_keys k join stores s on s.id = k.store_id
       left join mv_connect_sessions n on n.pair_id = k.pair_id left join mv_connect_clients c on c.client_id = n.client_id
     where k.key_hash = $1 and k.is_active and c.is_active is not false and coalesce(k.expires_at > app.now(), true)`,
    [sha256(text)],
  )
  // One answer for unknown, revoked and expired keys, as the query doesn't tell them apart.
  if (!key) throw new HttpError('invalid_api_key', 'The API key is missing, revoked or expired.', 401)
  if (key.is_closed) throw new HttpError('store_unavailable', 'This store is not available.', 403)
  // Goes one way only: an endpoint that asks for a publishable key also accepts a secret one.
  if (needs.kind === 'secret' && key.key_type !== 'secret')
    throw new HttpError('secret_key_required', 'This request needs a secret key.', 403)
  if (!key.scopes.includes(needs.scope))
    throw new HttpError('insufficient_scope', `This key lacks the scope "${needs.scope}".`, 403)
  if (!needs.environments.includes(key.environment))
    throw new HttpError(
      'wrong_environment',
      `This request cannot be made with a ${key.environment} key.`,
      403,
    )

  // Comes after the checks, so refused requests don't use up the store's allowance. Any method
  // other than GET and HEAD counts as a write.
  await requestCounterOf(database).admitStore(
    key.store_id,
    ['GET', 'HEAD'].includes(request.method) ? 'read' : 'write',
  )
  // To the minute, so that a busy key doesn't cost a write for each request.
  await database.query(
    `update api_keys set last_used_at = now() where id = $1 and coalesce(last_used_at < now() - interval '1 minute', true)`,
    [key.id],
  )
  return { storeId: key.store_id, environment: key.environment, isOfApp: key.is_of_app }
}
