import { setStoreContext } from '@/foundation/backend/backend-client'

/** `setStoreContext` that throws before any request when the store id is empty. */
export async function requireStoreContext(storeId: string, purpose?: string): Promise<void> {
  if (!storeId) throw new Error(purpose ? `storeId is required for ${purpose}` : 'storeId is required')
  await setStoreContext(storeId)
}
