import type { InventoryItem } from '@/services/product-records'
import { plainText, searchWords } from '@/ui/matches-search'

interface ProductIndex {
  byCode: ReadonlyMap<string, InventoryItem>
  byVariant: ReadonlyMap<string, InventoryItem>
  /** What a search looks through, row by row. */
  texts: readonly string[]
}

const indexes = new WeakMap<readonly InventoryItem[], ProductIndex>()

const searchText = (row: InventoryItem) =>
  plainText(
    [row.name, ...Object.values(row.variant_attributes ?? {}), row.sku, row.barcode]
      .filter(Boolean)
      .join('\n'),
  )

/** Finds rows of the catalogue without looking through it; made once for each list of them. */
export function indexOf(products: readonly InventoryItem[]): ProductIndex {
  const known = indexes.get(products)
  if (known) return known
  const byCode = new Map<string, InventoryItem>()
  const byVariant = new Map<string, InventoryItem>()
  for (const row of products) {
    if (row.barcode && !byCode.has(row.barcode)) byCode.set(row.barcode, row)
    byVariant.set(row.variant_id, row)
  }
  const index = { byCode, byVariant, texts: products.map(searchText) }
  indexes.set(products, index)
  return index
}

/** The rows that hold every word of the search, in the catalogue's order; all of them for an empty one. */
export function searchProducts(products: readonly InventoryItem[], search: string): readonly InventoryItem[] {
  const words = searchWords(search)
  if (!words.length) return products
  const { texts } = indexOf(products)
  return products.filter((_, at) => words.every((word) => texts[at]?.includes(word)))
}

/** The row that a typed text names exactly, by its code or SKU. */
export function findExactly(products: readonly InventoryItem[], text: string): InventoryItem | undefined {
  const sought = text.trim()
  return (
    indexOf(products).byCode.get(sought) ??
    products.find(({ sku }) => sku.toLowerCase() === sought.toLowerCase())
  )
}

/** The catalogue after a sale, so that the till need not read it again for the next customer. */
export function withoutSold(
  products: readonly InventoryItem[],
  sold: readonly { variant_id: string; quantity: number }[],
): InventoryItem[] {
  const units = new Map<string, number>()
  for (const { variant_id, quantity } of sold) units.set(variant_id, (units.get(variant_id) ?? 0) + quantity)
  return products.map((row) => {
    const taken = units.get(row.variant_id)
    return taken ? { ...row, stock: Math.max(0, row.stock - taken) } : row
  })
}
