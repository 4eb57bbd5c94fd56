/*
 * Loads the store's products as variant rows and narrows them by category and search text, for use
 * by product pickers.
 */
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getStoreProducts } from '@/services/products/product-items'
import type { InventoryItem } from '@/services/products/product-records'
import { matchesSearch } from '@/ui/matches-search'

export const ALL_CATEGORIES = '__all__'

export interface CatalogueFilters {
  search: string
  category: string
}

/** One row per variant; the cache entry is shared with the inventory page. */
export const useCatalogueRows = () => useStoreQuery(['products', 'catalogue'], getStoreProducts)

/**
 * Both conditions must hold. A row without a category therefore appears only under
 * `ALL_CATEGORIES`.
 */
export const filterCatalogue = (rows: readonly InventoryItem[], { search, category }: CatalogueFilters) =>
  rows.filter(
    (row) =>
      (category === ALL_CATEGORIES || row.category_id === category) &&
      matchesSearch([row.name, row.sku], search),
  )

/**
 * The variant's own picture wins over the product's; `??` moves on only for null or undefined, not
 * for an empty string.
 */
export const pictureOf = (row: InventoryItem) => row.variant_image ?? row.image ?? row.primary_media_url
