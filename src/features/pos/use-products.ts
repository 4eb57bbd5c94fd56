import { useQueryClient } from '@tanstack/react-query'
import { useCurrentStore } from '@/foundation/use-store'
import { useStoreQuery } from '@/foundation/use-store-query'
import { readCatalog } from '@/services/catalog-cache'
import type { InventoryItem } from '@/services/product-records'
import { withoutSold } from './product-index'

const KEY = ['products', 'catalogue']

/** The store's whole catalogue, held in memory while the till works. */
export function useProducts() {
  return useStoreQuery<InventoryItem[]>(KEY, (storeId) => readCatalog('products', storeId))
}

/** Takes what was just sold off the catalogue that the till holds. */
export function useTakeSold() {
  const client = useQueryClient()
  const { storeId } = useCurrentStore()
  return (sold: readonly { variant_id: string; quantity: number }[]) =>
    client.setQueryData<InventoryItem[]>(
      [storeId, ...KEY],
      (products) => products && withoutSold(products, sold),
    )
}
