import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { useStoreQuery } from '@/foundation/store/use-store-query'

const listHiddenProviders = async (storeId: string) =>
  unwrap(await backendClient.rpc('store_hidden_providers', { p_store_id: storeId }))

/** The providers that the store's agency doesn't offer, such as "klaviyo". The backend refuses them too. */
export function useHiddenProviders(): string[] {
  return useStoreQuery(['hidden-providers'], listHiddenProviders).data ?? []
}
