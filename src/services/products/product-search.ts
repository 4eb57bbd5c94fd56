import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap } from '@/foundation/backend/unwrap'

interface SearchScope {
  /** Only what the online store sells, at its online price. */
  onlineOnly: boolean
  /** Products to list before the others, in this order. */
  first: string[]
  /** Search the variants' SKUs as well. */
  bySku: boolean
}

/** One page of the store's products, searched by name on the server. */
export const productSearchQuery = (
  storeId: string,
  { filters, from, to }: PageRequest<{ search: string }>,
  scope: SearchScope,
) =>
  queryOptions({
    queryKey: [storeId, 'product-search', filters.search.trim(), from, to, scope],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(
        await backendClient.rpc('search_products', {
          p_store_id: storeId,
          p_search: filters.search.trim(),
          p_online_only: scope.onlineOnly,
          p_first: scope.first,
          p_by_sku: scope.bySku,
          p_offset: from,
          p_limit: to - from + 1,
        }),
      )
    },
  })
