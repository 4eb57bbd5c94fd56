import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

/** The stores among these whose orders the marketplace ships; undefined while that isn't known. */
export function useShippedByMarketplace(storeIds: string[]) {
  return useQuery({
    queryKey: ['shop-shippers', storeIds],
    queryFn: async () => {
      const stores = unwrap(
        await backendClient.from('stores').select('id, fulfillment_mode').in('id', storeIds),
      )
      return stores.filter(({ fulfillment_mode }) => fulfillment_mode === 'operator').map(({ id }) => id)
    },
  }).data
}
