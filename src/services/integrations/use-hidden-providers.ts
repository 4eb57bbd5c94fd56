import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'

const NONE: string[] = []

const listHiddenProviders = async (storeId: string) =>
  unwrap(await backendClient.rpc('store_hidden_providers', { p_store_id: storeId }))

/** The providers that the store's agency doesn't offer, such as "klaviyo". The backend refuses them too. */
export function useHiddenProviders(): string[] {
  const enabled = Boolean(useCurrentStore().store?.agency_id)
  return useStoreQuery(['hidden-providers'], listHiddenProviders, { enabled }).data ?? NONE
}
