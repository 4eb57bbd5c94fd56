import { useQueryClient } from '@tanstack/react-query'
import { useCurrentStore } from '@/foundation/use-store'
import { useStoreQuery } from '@/foundation/use-store-query'
import { getAllCategories } from '@/services/category-service'
import type { InventoryItem } from '@/services/product-records'
import { getProducts } from '@/services/product-service'

const ITEMS = ['products', 'catalogue']
const NONE: never[] = []

/** The store's catalogue and categories. What was read before shows at once and is read again on arrival. */
export function useCatalogue() {
  const queryClient = useQueryClient()
  const { storeId } = useCurrentStore()
  const items = useStoreQuery(ITEMS, getProducts, { staleTime: 0 })
  const categories = useStoreQuery(['categories', 'all'], getAllCategories, { staleTime: 0 })

  /** Every list of products is read again; what stands there stays until then, also when that fails. */
  const reload = () => queryClient.invalidateQueries({ queryKey: [storeId, 'products'] })

  /** Shows a change that the backend has made already. */
  const patch = async (change: (items: InventoryItem[]) => InventoryItem[]) => {
    const queryKey = [storeId, ...ITEMS]
    // A read that began before the change would bring the old rows back.
    const isReading = queryClient.isFetching({ queryKey }) > 0
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<InventoryItem[]>(queryKey, (now) => now && change(now))
    if (isReading) void queryClient.invalidateQueries({ queryKey })
  }

  return {
    items: items.data ?? NONE,
    categories: categories.data ?? NONE,
    isLoading: items.isLoading || categories.isLoading,
    isFailed: !items.data || !categories.data,
    isFetching: items.isFetching || categories.isFetching,
    retry: () => void Promise.all([items.refetch(), categories.refetch()]),
    reload,
    patch,
  }
}
