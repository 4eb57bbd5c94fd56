/*
 * Creates, lists and revokes operator keys through backend procedures. A new key is put together
 * in the browser.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { DEFAULT_KEY_PREFIX } from '@/foundation/deployment/default-key-prefix'
import { type KeyEnvironment, keyStart } from '@/services/settings/api-key-format'

/**
 * Follows the procedure's return type, so a changed column shows up as a type error where it is
 * used.
 */
export type OperatorKey = Awaited<ReturnType<typeof listOperatorKeys>>[number]

/**
 * The padding keeps two digits per byte: 5 becomes '05'. Without it, different bytes could give
 * the same text.
 */
const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

export const operatorKeyStart = (environment: string) =>
  keyStart(DEFAULT_KEY_PREFIX, 'publishable', environment)

export const listOperatorKeys = async () =>
  unwrap(await backendClient.rpc('list_operator_keys').limit(DEFAULT_QUERY_CAP))

export const operatorKeysQuery = queryOptions({ queryKey: ['operator', 'keys'], queryFn: listOperatorKeys })

/** The key's text exists only in this answer: the backend gets its digest. */
export async function mintOperatorKey({ environment }: { environment: KeyEnvironment }) {
  // 24 random bytes become 48 hex digits after the readable start.
  const api_key = operatorKeyStart(environment) + toHex(crypto.getRandomValues(new Uint8Array(24)))
  // The digest covers the whole key, start included, so a lookup must hash the full text.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(api_key))
  const id = unwrap(
    await backendClient.rpc('mint_operator_key', {
      p_key_hash: toHex(new Uint8Array(digest)),
      p_environment: environment,
    }),
  )
  return { id, api_key }
}

export async function revokeOperatorKey(id: string): Promise<void> {
  unwrap(await backendClient.rpc('revoke_operator_key', { p_key_id: id }))
}
