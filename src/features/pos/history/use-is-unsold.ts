import { useStoreQuery } from '@/foundation/store/use-store-query'
import { countSales } from './sales-history-service'

/** Whether an empty list is empty because the store has never sold anything: then no filter can help. */
export function useIsUnsold(isListEmpty: boolean): boolean {
  const { data } = useStoreQuery(['sales-history', 'ever'], (storeId) => countSales(storeId, {}), {
    staleTime: 0,
    enabled: isListEmpty,
  })
  return isListEmpty && data === 0
}
