import { useStoreQuery } from '@/foundation/use-store-query'
import { getZeroPricedOnlineProducts } from '@/services/online-products'

export function useUnpricedProducts(enabled: boolean) {
  return useStoreQuery(['products', 'unpriced'], getZeroPricedOnlineProducts, { staleTime: 0, enabled })
}
