/*
 * Lists the apps connected to a store and disconnects them, through the platform's HTTP API with
 * the signed-in user's token. `connectedAppsQuery` wraps the listing for React Query under a key
 * that starts with the store's id. `disconnectApp` leaves that cache alone, so its caller has to
 * refresh the list.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'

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

/**
 * Empty without a session, which the listing checks before it sends anything.
 */
const accessToken = async () => (await backendClient.auth.getSession()).data.session?.access_token ?? ''

/**
 * Handles both a failed request and a body that isn't JSON; returning `never` keeps the awaited
 * types unchanged.
 */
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
  // An answer without a list counts as no apps.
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
  // A good status isn't enough: the body must also say `success: true`. After a bad status the
  // body isn't read.
  if (!response.ok || (await response.json()).success !== true) throw new Error('Please try again.')
}
