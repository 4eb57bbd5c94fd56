import { backendClient, setStoreContext } from '@/foundation/backend-client'
import { useStoreQuery } from '@/foundation/use-store-query'
import { answerOf } from '@/services/answers'

/** Products that are published online at no price that anyone could pay. */
async function getUnpricedProducts(storeId: string) {
  await setStoreContext(storeId)
  return answerOf(
    await backendClient.rpc('list_zero_priced_online_products', { p_store_id: storeId }),
    'Error fetching online products without a price:',
  )
}

export type ZeroPricedOnlineProduct = Awaited<ReturnType<typeof getUnpricedProducts>>[number]

export function useUnpricedProducts(enabled: boolean) {
  return useStoreQuery(['products', 'unpriced'], getUnpricedProducts, { staleTime: 0, enabled })
}
