import type { InventoryItem } from '@/services/products/product-records'

export const INVENTORY_PAGE_SIZE = 20

/** A line of the list: a variant, or a product that one of its variants stands for. */
export interface CatalogueEntry {
  item: InventoryItem
  /** Of the variants that pass the filter, those that the line stands for. */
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

/** A product shows its default variant, when that one passes, in the place of its first. */
function groupByProduct(items: readonly InventoryItem[]): CatalogueEntry[] {
  const entries = new Map<string, CatalogueEntry>()
  for (const item of items) {
    const entry = entries.get(item.product_id)
    if (!entry) entries.set(item.product_id, { item, variant_count: 1, hasVariants: false })
    else {
      entry.variant_count += 1
      entry.hasVariants = true
      if (item.is_default) entry.item = item
    }
  }
  return [...entries.values()]
}

/** The lines that the filter leaves, in the catalogue's order. */
export function getVisibleProducts(
  items: readonly InventoryItem[],
  { search, category, stock }: CatalogueFilter,
  showVariants: boolean,
): CatalogueEntry[] {
  const sought = search.trim().toLowerCase()
  const passing = items.filter(
    (item) =>
      (category === 'all' || item.category_id === category) &&
      HOLDS_STOCK[stock](item) &&
      (item.name.toLowerCase().includes(sought) || item.sku.toLowerCase().includes(sought)),
  )
  return showVariants
    ? passing.map((item) => ({ item, variant_count: 1, hasVariants: item.has_variants }))
    : groupByProduct(passing)
}

/** A line that stands for one of a product's several variants says which. */
export function variantNameOf({ item, variant_count }: CatalogueEntry): string | null {
  return item.has_variants && variant_count === 1 ? item.variant_name : null
}

export function pictureOf({ primary_media_url, image }: InventoryItem): string | null {
  return primary_media_url || image
}
