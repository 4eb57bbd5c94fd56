import { setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'

/** Calls a connector's edge function. A failure carries the backend's own words, else `fallback`. */
export async function callConnector<Answer>(
  storeId: string,
  name: string,
  body: Record<string, unknown>,
  { fallback = 'Request failed', skipLog = false } = {},
): Promise<Answer> {
  await setStoreContext(storeId)
  return invokeEdgeFunction<Answer>(name, body, { skipLog }).catch((error: unknown) => {
    throw new Error(getEdgeErrorMessage(error, fallback), { cause: error })
  })
}
