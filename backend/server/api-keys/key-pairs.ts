/*
 * Creates, lists and revokes API keys, which come in pairs of a secret and a publishable key under
 * one pair id. Creation stores a hash of each key and hands the text back once; listing and
 * revoking work from the stored rows and can't recover it. Each function takes the connection to
 * run on, so the caller decides on the transaction, and takes a store id that the caller must have
 * authorised.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { DEFAULT_KEY_PREFIX } from '../../../src/foundation/deployment/default-key-prefix.ts'
import { type KeyEnvironment, type KeyType, keyStart } from '../../../src/services/settings/api-key-format.ts'
import type { Queries } from '../database/database.ts'
import { sha256 } from '../sha256.ts'

/**
 * What a pair gets unless a connected app brings its own grant. A publishable key can't write.
 */
const SCOPES: Record<KeyType, string[]> = { secret: ['read', 'write'], publishable: ['read'] }

interface Grant {
  scopes: Record<KeyType, string[]>
  /** The connected app that the pair is for. */
  source: string | null
}

/** Run it in a transaction. Only its answer ever holds the keys' text. */
export async function createKeyPair(
  inside: Queries,
  storeId: string,
  environment: KeyEnvironment,
  { scopes, source }: Grant = { scopes: SCOPES, source: null },
) {
  // The left join keeps stores without an agency, which then have no prefix of their own. The time
  // is turned into JSON to get it as text.
  const [store] = await inside.query<{ prefix: string | null; now: string }>(
    `select a.brand ->> 'key_prefix' as prefix, to_json(now()) as now
     from stores s left join agencies a on a.id = s.agency_id where s.id = $1`,
    [storeId],
  )
  const pairId = randomUUID()
  // Adds one half of the pair. If the second insert fails, the first is undone only by the
  // surrounding transaction.
  async function create(type: KeyType) {
    const id = randomUUID()
    // An empty prefix falls back to the default as well as a null one.
    const key =
      keyStart(store?.prefix || DEFAULT_KEY_PREFIX, type, environment) + randomBytes(24).toString('hex')
    // The scopes travel as text joined by commas and are split again here, so a scope's name can't
    // contain a comma.
    await inside.query(
      `insert into api_keys (id, store_id, pair_id, environment, name, key_hash, scope, key_type, scopes, permissions,
         oauth_source)
       values ($1, $2, $3, $4, $5, $6, 'store', $7, string_to_array($8, ','), '{}', $9)`,
      [
        id,
        storeId,
        pairId,
        environment,
        `${environment} ${type} key`,
        sha256(key),
        type,
        scopes[type].join(),
        source,
      ],
    )
    return { id, api_key: key, scopes: scopes[type] }
  }
  return {
    pair_id: pairId,
    environment,
    created_at: store?.now,
    secret_key: await create('secret'),
    publishable_key: await create('publishable'),
  }
}

/**
 * Folds the active rows of each pair into one, with a JSON object for either half; a half that is
 * missing or inactive comes out as null. The sort is by the third column, the creation time,
 * newest first.
 */
export function listKeyPairs(inside: Queries, storeId: string) {
  return inside.query(
    `select pair_id, environment, min(created_at) as created_at,
       jsonb_agg(half) filter (where key_type = 'secret') -> 0 as secret,
       jsonb_agg(half) filter (where key_type = 'publishable') -> 0 as publishable
     from api_keys, jsonb_build_object('id', id, 'scopes', scopes, 'last_used_at', last_used_at, 'expires_at', expires_at,
       'last_used_key_type', case when last_used_at is not null then key_type end, 'oauth_source', oauth_source) half
     where store_id = $1 and is_active and pair_id is not null
     group by pair_id, environment order by 3 desc`,
    [storeId],
  )
}

/**
 * Passes the store along with the pair, so that the procedure can match both. Anything but a plain
 * true, even no row, counts as not found.
 */
export async function revokeKeyPair(
  inside: Queries,
  storeId: string,
  pairId: string,
  reason: 'merchant_disconnected' | 'user_disconnected' = 'merchant_disconnected',
): Promise<boolean> {
  const [row] = await inside.query<{ found: boolean }>(`select app.revoke_key_pair($1, $2, $3) as found`, [
    storeId,
    pairId,
    reason,
  ])
  return row?.found === true
}
