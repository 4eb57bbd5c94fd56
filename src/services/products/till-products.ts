import { queryOptions, skipToken } from '@tanstack/react-query'
import { readCatalog } from '@/services/catalog-cache'
import type { InventoryItem } from '@/services/products/product-records'

/** What the till lists, sells and prints. */
const COLUMNS = [
  'id',
  'product_id',
  'variant_id',
  'store_id',
  'name',
  'variant_name',
  'variant_attributes',
  'has_variants',
  'sku',
  'barcode',
  'shares_barcode',
  'gtin',
  'price',
  'cost_price',
  'stock',
  'threshold',
  'tracking_mode',
  'image',
  'variant_image',
  'category_id',
  'category_name',
  'is_inactive',
] as const satisfies (keyof InventoryItem)[]

export type TillProduct = Pick<InventoryItem, (typeof COLUMNS)[number] | 'scannedBarcodes'>

/** Under this key the other pages cache the catalogue, with all columns. */
export const wholeCatalogueKey = (storeId: string | null) => [storeId, 'products', 'catalogue']

/** The store's whole catalogue, held in memory while the till works. Not for pages that need further columns. */
export const tillProductsQuery = (storeId: string | null) =>
  queryOptions({
    queryKey: [storeId, 'products', 'till'],
    queryFn: storeId ? (): Promise<TillProduct[]> => readCatalog('products', storeId, COLUMNS) : skipToken,
    refetchOnWindowFocus: true,
    // Comparing tens of thousands of rows with the old ones would hold up the scanner.
    structuralSharing: false,
  })
