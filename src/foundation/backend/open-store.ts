import { setStoreContext } from '@/foundation/backend/backend-client'

/** Makes the store the one that the next requests are about; without one the operation fails before any request. */
export async function openStore(storeId: string, purpose?: string): Promise<void> {
  if (!storeId) throw new Error(purpose ? `storeId is required for ${purpose}` : 'storeId is required')
  await setStoreContext(storeId)
}
