/*
 * Queries the online products priced at zero, and only while the caller enables it.
 */
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getZeroPricedOnlineProducts } from '@/services/products/online-products'

export function useUnpricedProducts(enabled: boolean) {
  return useStoreQuery(['products', 'unpriced'], getZeroPricedOnlineProducts, { staleTime: 0, enabled })
}
