/*
 * Holds the backend calls for Klaviyo: connecting by consent or key, testing, choosing a list,
 * sending existing data and reading activity. Most go through `ask`, which sets the store context
 * before it invokes the edge function. Several callers turn an answer without an explicit success
 * flag into an error, so a call that merely returned doesn't count as done.
 */
import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { ActivityEntry } from '../activity-text'
import { KLAVIYO_VERIFIER_KEY } from '../oauth-return'
import { goToConsent } from '../oauth-service'
import { orReadSettings } from '../use-integration-settings'
import { createPkceVerifier, pkceChallengeFor } from './pkce'

export interface KlaviyoHealth {
  ok: boolean
  missingScopes: string[]
  error?: string
}

interface KlaviyoActivityEntry extends ActivityEntry {
  event_type: string
  http_status: number | null
}

/**
 * The answer is typed as `Partial`, so callers must handle each absent field. `fields` is spread
 * last and would override `action` or `store_id` if it used those names.
 */
async function ask<Answer>(storeId: string, action: string, { skipLog = false, fields = {} } = {}) {
  await setStoreContext(storeId)
  return invokeEdgeFunction<Partial<Answer>>(
    'klaviyo-oauth',
    { action, store_id: storeId, ...fields },
    { skipLog },
  )
}

/**
 * The verifier is stored before leaving for the consent page, because the page's memory is lost on
 * the way. Only the challenge derived from it goes along.
 */
export async function startKlaviyoConnect(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  const verifier = createPkceVerifier()
  sessionStorage.setItem(KLAVIYO_VERIFIER_KEY, verifier)
  await goToConsent('klaviyo', storeId, { code_challenge: await pkceChallengeFor(verifier) })
}

export async function saveKlaviyoKey(storeId: string, fields: { api_key: string }): Promise<void> {
  // Anything but a literal `true` is a failure, including an answer without the field.
  const { connected } = await ask<{ connected: boolean }>(storeId, 'save_key', { fields })
  if (connected !== true) throw new Error('Could not save key')
}

export const disconnectKlaviyo = (storeId: string) => ask(storeId, 'disconnect')

/** A call that fails is a check that didn't pass. */
export async function checkKlaviyo(storeId: string): Promise<KlaviyoHealth> {
  try {
    const { ok, missing_scopes = [] } = await ask<{ ok: boolean; missing_scopes: string[] }>(storeId, 'test')
    return { ok: ok === true, missingScopes: missing_scopes }
  } catch (error) {
    return { ok: false, missingScopes: [], error: getEdgeErrorMessage(error, 'Test failed.') }
  }
}

export const listsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'klaviyo', 'lists'],
    // The call is started first and its promise handed to `orReadSettings`. An answer without
    // `lists` counts as an empty list.
    queryFn: async ({ client }) => {
      const answer = ask<{ lists: { id: string; name: string }[] }>(storeId, 'list_lists', { skipLog: true })
      return (await orReadSettings(client, storeId, answer)).lists ?? []
    },
    // The next connection may be to another account.
    gcTime: 0,
    retry: false,
  })

/**
 * The picker uses '' for "don't subscribe", which is sent as null to clear the list.
 */
export const saveKlaviyoList = (storeId: string, listId: string) =>
  ask(storeId, 'save_list', { fields: { list_id: listId || null } })

/**
 * Resolves to a finished sentence for the card. Missing counts read as 0, so `{ ok: true, orders:
 * 3 }` gives "Synced 0 customers, 3 orders, 0 in-store sales."
 */
export async function backfillKlaviyo(storeId: string): Promise<string> {
  await setStoreContext(storeId)
  const {
    ok,
    customers = 0,
    orders = 0,
    sales = 0,
  } = await invokeEdgeFunction<{
    ok?: boolean
    customers?: number
    orders?: number
    sales?: number
  }>('klaviyo-sync', { mode: 'backfill', store_id: storeId })
  if (ok !== true) throw new Error('Sync failed')
  return `Synced ${customers} customers, ${orders} orders, ${sales} in-store sales.`
}

export const activityQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'klaviyo', 'activity'],
    queryFn: async () =>
      (await ask<{ activity: KlaviyoActivityEntry[] }>(storeId, 'recent_activity', { skipLog: true }))
        .activity ?? [],
    staleTime: 0,
  })
