/*
 * Reads whether a store uses its own Gemini key, and saves or disconnects that key. Both changes
 * go through `changeKey` to a single edge function, while the status comes from the store's
 * integration settings, which are asked for flags and a date but not for the key.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'

export interface GeminiKeyStatus {
  /** The store's media jobs run on its own key. */
  enabled: boolean
  connected: boolean
  connectedAt: string | null
}

export async function getGeminiKeyStatus(storeId: string | null): Promise<GeminiKeyStatus> {
  // Without a store there is nothing to ask, so no request is made.
  if (!storeId) return { enabled: false, connected: false, connectedAt: null }
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('integration_settings')
    .select('gemini_byo_enabled, gemini_connected_at, gemini_configured')
    .eq('store_id', storeId)
    .maybeSingle()
  // A store without a settings row gives null, which reads as off and not connected.
  return {
    enabled: data?.gemini_byo_enabled === true,
    connected: data?.gemini_configured === true,
    connectedAt: data?.gemini_connected_at ?? null,
  }
}

async function changeKey(storeId: string, change: object, fallback: string) {
  await setStoreContext(storeId)
  return invokeEdgeFunction<{ masked?: string } | null>('encrypt-gemini-credential', {
    store_id: storeId,
    ...change,
  }).catch((error: unknown) => {
    // The edge function's own message comes first; when it is empty or the error is of another
    // kind, the general text is used.
    const reason = error instanceof EdgeFunctionError && error.rawMessage
    throw new Error(reason || getErrorMessage(error, fallback), { cause: error })
  })
}

export async function saveGeminiKey(storeId: string, apiKey: string): Promise<{ masked: string }> {
  const answer = await changeKey(storeId, { api_key: apiKey }, 'Could not save the key')
  return { masked: answer?.masked || '••••' }
}

export async function disconnectGeminiKey(storeId: string): Promise<void> {
  await changeKey(storeId, { disconnect: true }, 'Could not disconnect the key')
}
