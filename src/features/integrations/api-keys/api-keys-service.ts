/*
 * Reads and changes a store's API key pairs and its request signing secret. Key pairs go through
 * the manage-api-keys connector, told apart by an action field; the signing secret goes through
 * database calls that wait for setStoreContext first. The two queries carry ids and status, while
 * the texts themselves come back from the calls that generate, reveal or regenerate them.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { API_ACCESS_KEY } from '@/services/connect/connected-apps-service'
import type { KeyEnvironment } from '@/services/settings/api-key-format'
import { callConnector } from '../call-connector'

export interface ApiKeyHalf {
  id: string
  last_used_at: string | null
  expires_at: string | null
  oauth_source: string | null
}

export interface ApiKeyPair {
  pair_id: string
  environment: string
  secret: ApiKeyHalf | null
  publishable: ApiKeyHalf | null
}

export const SIGNING_SECRET_KEY = ['signing-secret']

/**
 * store_id is spread last, so a body can't point the call at another store.
 */
const manage = <Answer>(storeId: string, body: object) =>
  callConnector<Answer>(storeId, 'manage-api-keys', { ...body, store_id: storeId })

export const keyPairsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...API_ACCESS_KEY, 'pairs'],
    queryFn: async () => (await manage<{ pairs: ApiKeyPair[] }>(storeId, { action: 'list' })).pairs,
  })

/** Returns the two keys' text by their ids: the only time that it leaves the backend. */
export async function generateKeyPair(storeId: string, environment: KeyEnvironment) {
  type Reply = Record<'secret_key' | 'publishable_key', { id: string; api_key: string }>
  const { secret_key, publishable_key } = await manage<Reply>(storeId, { action: 'create', environment })
  // The ids become property names, so a caller can look up a text by ApiKeyHalf.id: { id: 'a',
  // api_key: 'x' } becomes { a: 'x' }.
  return { [secret_key.id]: secret_key.api_key, [publishable_key.id]: publishable_key.api_key }
}

export const revokeKeyPair = (storeId: string, pairId: string) =>
  manage(storeId, { action: 'revoke', pair_id: pairId })

export const signingSecretQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...SIGNING_SECRET_KEY],
    async queryFn() {
      // Has to finish before the two reads start. They then run side by side, since neither needs
      // the other's answer.
      await setStoreContext(storeId)
      const [store, unseen] = await Promise.all([
        backendClient.from('stores').select('hmac_secret_vault_id').eq('id', storeId).single(),
        backendClient.rpc('has_unseen_hmac_secret', { p_store_id: storeId }),
      ])
      // Tells whether a secret exists and can still be revealed, not the secret itself. A null
      // answer counts as not unseen.
      return { isVaulted: Boolean(unwrap(store).hmac_secret_vault_id), isUnseen: unwrap(unseen) === true }
    },
  })

/** Null once it has been revealed. */
export async function revealSigningSecret(storeId: string): Promise<string | null> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('reveal_unseen_hmac_secret', { p_store_id: storeId }))
}

export async function regenerateSigningSecret(storeId: string): Promise<string> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('regenerate_store_hmac_secret', { p_store_id: storeId }))
}
