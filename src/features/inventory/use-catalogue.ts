import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getStoreProducts } from '@/services/products/product-items'
import type { InventoryItem } from '@/services/products/product-records'
import { getAllCategories } from '@/services/taxonomy/category-service'
import { INVENTORY_PAGE_SIZE } from './catalogue'

const ITEMS = ['products', 'catalogue']
const FIRST_PAGE = ['products', 'first-page']
const NONE: never[] = []

/** The first page, shown while a large catalogue is still loading. */
async function readFirstPage(storeId: string): Promise<InventoryItem[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('inventory_view')
      .select('*')
      .eq('store_id', storeId)
      .order('name')
      .order('product_id')
      .order('is_default', { ascending: false, nullsFirst: false })
      .order('variant_name')
      .order('variant_id')
      .limit(INVENTORY_PAGE_SIZE),
    'Error fetching the first products:',
  )
}

/** Invalidates every list of products, the till's too, and the categories, which a product's save can create or enable. */
export function invalidateCatalogue(queryClient: QueryClient, storeId: string | null): void {
  for (const key of ['products', 'categories', 'subcategories']) {
    void queryClient.invalidateQueries({ queryKey: [storeId, key] })
  }
}

/** The store's catalogue and categories: cached data first, then refetched. */
export function useCatalogue() {
  const queryClient = useQueryClient()
  const { storeId } = useCurrentStore()
  const hasWhole = queryClient.getQueryData([storeId, ...ITEMS]) !== undefined
  const firstPage = useStoreQuery(FIRST_PAGE, readFirstPage, {
    enabled: !hasWhole,
    gcTime: 0,
    retry: false,
  })
  // Starts after the first page, which would otherwise have to wait for it.
  const items = useStoreQuery(ITEMS, getStoreProducts, {
    staleTime: 0,
    enabled: hasWhole || firstPage.isFetched,
  })
  const categories = useStoreQuery(['categories', 'all'], getAllCategories, { staleTime: 0 })

  /** Refetches every product list; the cached rows stay until then, also when that fails. */
  const reloadProducts = () => invalidateCatalogue(queryClient, storeId)

  /** Updates the cache with a change that is already saved. */
  const patch = async (change: (items: InventoryItem[]) => InventoryItem[]) => {
    const queryKey = [storeId, ...ITEMS]
    // A request that started before the change would restore the old rows.
    const isReading = queryClient.isFetching({ queryKey }) > 0
    await queryClient.cancelQueries({ queryKey })
    for (const key of [ITEMS, FIRST_PAGE]) {
      queryClient.setQueryData<InventoryItem[]>([storeId, ...key], (now) => now && change(now))
    }
    if (isReading) void queryClient.invalidateQueries({ queryKey })
  }

  return {
    // A lone first page must not be mistaken for the whole catalogue.
    items: items.data ?? (items.isPending ? firstPage.data : undefined) ?? NONE,
    categories: categories.data ?? NONE,
    /** Only the first page is there yet. */
    isPartial: items.isPending,
    isLoading: items.isPending && !firstPage.data,
    isFailed: items.isLoadingError || categories.isLoadingError,
    /** The rows are from an earlier visit: the latest could not be loaded. */
    isOutdated: items.isRefetchError,
    isFetching: items.isFetching || categories.isFetching,
    retry: () => void Promise.all([items.refetch(), categories.refetch()]),
    reloadProducts,
    patch,
  }
}
