import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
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

export interface ConnectSession {
  session_id: string
  pair_id: string
  client_id: string
  client_name: string
  client_logo_url: string | null
  /** Whoever offers the app to merchants can switch it off. */
  is_active: boolean
  scopes: string[]
  environment: string
  connected_at: string
  last_used_at: string | null
  /** The store's webhooks tell it about changes. */
  receives_events: boolean
}

/** Pairs and connected apps end together, so their queries share this prefix. */
export const API_ACCESS_KEY = ['api-access']
export const SIGNING_SECRET_KEY = ['signing-secret']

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
  return { [secret_key.id]: secret_key.api_key, [publishable_key.id]: publishable_key.api_key }
}

export const revokeKeyPair = (storeId: string, pairId: string) =>
  manage(storeId, { action: 'revoke', pair_id: pairId })

export const signingSecretQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...SIGNING_SECRET_KEY],
    async queryFn() {
      await setStoreContext(storeId)
      const [store, unseen] = await Promise.all([
        backendClient.from('stores').select('hmac_secret_vault_id').eq('id', storeId).single(),
        backendClient.rpc('has_unseen_hmac_secret', { p_store_id: storeId }),
      ])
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

const accessToken = async () => (await backendClient.auth.getSession()).data.session?.access_token ?? ''

function unreachable(): never {
  throw new Error("Couldn't reach the connected-apps service. Check your connection and try again.")
}

async function listConnectedApps(storeId: string): Promise<ConnectSession[]> {
  const token = await accessToken()
  if (!token) throw new Error('Sign in again to view connected apps.')
  const url = `${settings.platformApiUrl}/v1/connect/sessions?store_id=${encodeURIComponent(storeId)}`
  const response = await fetchFromServer(url, { headers: { Authorization: `Bearer ${token}` } }).catch(
    unreachable,
  )
  if (!response.ok) throw new Error(`Couldn't load connected apps (${response.status}). Please try again.`)
  const { sessions } = await response.json().catch(unreachable)
  return Array.isArray(sessions) ? sessions : []
}

export const connectedAppsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, ...API_ACCESS_KEY, 'apps'], queryFn: () => listConnectedApps(storeId) })

export async function disconnectApp(storeId: string, { pair_id, client_id }: ConnectSession): Promise<void> {
  const response = await fetchFromServer(`${settings.platformApiUrl}/v1/connect/revoke`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${await accessToken()}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ pair_id, client_id, revoke_reason: 'merchant_disconnected', store_id: storeId }),
  })
  if (!response.ok || (await response.json()).success !== true) throw new Error('Please try again.')
}
