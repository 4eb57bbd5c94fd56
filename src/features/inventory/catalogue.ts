import { namesCode } from '@/services/products/barcode-types'
import type { InventoryItem } from '@/services/products/product-records'
import { inSizeOrder } from '@/services/products/size-order'
import { matchesSearch, searchWords, wholeWordsFirst } from '@/ui/matches-search'

export const INVENTORY_PAGE_SIZE = 20

/** A list entry: a variant, or a product represented by one of its variants. */
export interface CatalogueEntry {
  item: InventoryItem
  /** The filtered variants that the entry represents. */
  variant_count: number
  hasVariants: boolean
}

export type StockFilter = 'all' | 'in' | 'low' | 'out'

export interface CatalogueFilter {
  search: string
  /** A category's id, or "all". */
  category: string
  stock: StockFilter
}

export const STOCK_STATUS = {
  out: { label: 'Out of Stock', tone: 'danger' },
  low: { label: 'Low Stock', tone: 'warning' },
  good: { label: 'In Stock', tone: 'success' },
} as const

export function stockStatusOf(stock: number, threshold: number): keyof typeof STOCK_STATUS {
  if (stock === 0) return 'out'
  return stock <= threshold ? 'low' : 'good'
}

const HOLDS_STOCK: Record<StockFilter, (item: Pick<InventoryItem, 'stock' | 'threshold'>) => boolean> = {
  all: () => true,
  in: ({ stock, threshold }) => stock > threshold,
  low: ({ stock, threshold }) => stock <= threshold,
  out: ({ stock }) => stock === 0,
}

/**
 * Groups variants by product; each is represented by its default variant if that passes the filter, with the stock and
 * the low stock level of all that do.
 */
function groupByProduct(items: readonly InventoryItem[]): CatalogueEntry[] {
  const entries = new Map<string, CatalogueEntry>()
  for (const item of items) {
    const entry = entries.get(item.product_id)
    if (!entry) entries.set(item.product_id, { item, variant_count: 1, hasVariants: false })
    else {
      const { item: shown } = entry
      entry.variant_count += 1
      entry.hasVariants = true
      entry.item = {
        ...(item.is_default ? item : shown),
        stock: shown.stock + item.stock,
        threshold: shown.threshold + item.threshold,
        is_inactive: shown.is_inactive && item.is_inactive,
        variant_image: item.is_default
          ? item.variant_image || shown.variant_image
          : shown.variant_image || item.variant_image,
      }
    }
  }
  return [...entries.values()]
}

/** What the list shows of a variant: "Lipstick Ruby" is found by either word. */
const titleOf = ({ name, variant_name }: InventoryItem) =>
  variant_name && variant_name !== 'Default' ? `${name} ${variant_name}` : name

/**
 * The filtered entries, in the catalogue's order, and variants by size. Of several words, those that name a variant whole put it
 * first: the L of "lena l" is a part of "Lena" in every size.
 */
export function getVisibleProducts(
  items: readonly InventoryItem[],
  { search, category, stock }: CatalogueFilter,
  showVariants: boolean,
): CatalogueEntry[] {
  const matchingItems = items.filter(
    (item) =>
      (category === 'all' || item.category_id === category) &&
      HOLDS_STOCK[stock](item) &&
      (matchesSearch([titleOf(item), titleOf(item).replaceAll('-', ''), item.sku], search) ||
        namesCode(search, [item.barcode, item.gtin])),
  )
  if (!showVariants) return groupByProduct(matchingItems)
  const variants = inSizeOrder(matchingItems)
  const shown = searchWords(search).length > 1 ? wholeWordsFirst(variants, titleOf, search) : variants
  return shown.map((item) => ({ item, variant_count: 1, hasVariants: item.has_variants }))
}

/** Null for an entry that represents a whole product. */
export function variantNameOf({ item, variant_count }: CatalogueEntry): string | null {
  const isNamed = item.has_variants || item.variant_name !== 'Default'
  return isNamed && variant_count === 1 ? item.variant_name : null
}

/** A product may have pictures of its colours only. */
export function pictureOf({ primary_media_url, image, variant_image }: InventoryItem): string | null {
  return primary_media_url || image || variant_image
}
