import type { InventoryItem } from '@/services/product-records'

export const INVENTORY_PAGE_SIZE = 20

/** A line of the list: a variant, or a product that its leading variant stands for. */
export interface CatalogueEntry extends InventoryItem {
  /** How many of the product's variants the line stands for. */
  variant_count: number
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

const HOLDS_STOCK: Record<StockFilter, (row: Pick<InventoryItem, 'stock' | 'threshold'>) => boolean> = {
  all: () => true,
  in: ({ stock, threshold }) => stock > threshold,
  low: ({ stock, threshold }) => stock <= threshold,
  out: ({ stock }) => stock === 0,
}

/** A product's line takes its default variant, when that one passes, and the place of the first. */
function groupByProduct(rows: readonly InventoryItem[]): CatalogueEntry[] {
  const entries = new Map<string, CatalogueEntry>()
  for (const row of rows) {
    const known = entries.get(row.product_id)
    const variant_count = (known?.variant_count ?? 0) + 1
    const shown = known && !row.is_default ? known : row
    entries.set(row.product_id, { ...shown, variant_count, has_variants: variant_count > 1 })
  }
  return [...entries.values()]
}

/** The lines that the filter leaves, in the catalogue's order. */
export function getVisibleProducts(
  rows: readonly InventoryItem[],
  { search, category, stock }: CatalogueFilter,
  showVariants: boolean,
): CatalogueEntry[] {
  const sought = search.trim().toLowerCase()
  const passing = rows.filter(
    (row) =>
      (row.name.toLowerCase().includes(sought) || row.sku.toLowerCase().includes(sought)) &&
      (category === 'all' || row.category_id === category) &&
      HOLDS_STOCK[stock](row),
  )
  return showVariants ? passing.map((row) => ({ ...row, variant_count: 1 })) : groupByProduct(passing)
}

export function pictureOf({ primary_media_url, image }: InventoryItem): string | null {
  return primary_media_url || image
}
