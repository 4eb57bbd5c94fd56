import type { TillProduct } from '@/services/products/till-products'
import { plainText, searchWords } from '@/ui/matches-search'

interface ProductIndex {
  byCode: ReadonlyMap<string, TillProduct>
  byVariant: ReadonlyMap<string, TillProduct>
}

const indexes = new WeakMap<readonly TillProduct[], ProductIndex>()

const texts = new WeakMap<TillProduct, string>()

/** A row's search text, cached per row: most rows outlive a sale. */
function searchText(row: TillProduct): string {
  const known = texts.get(row)
  if (known !== undefined) return known
  const parts = [row.name, ...Object.values(row.variant_attributes ?? {}), row.sku, row.barcode]
  const text = plainText(parts.filter(Boolean).join('\n'))
  texts.set(row, text)
  return text
}

/** A lookup index over the catalogue, built once per list. */
export function indexOf(products: readonly TillProduct[]): ProductIndex {
  const known = indexes.get(products)
  if (known) return known
  const byCode = new Map<string, TillProduct>()
  const byVariant = new Map<string, TillProduct>()
  for (const row of products) {
    if (row.barcode && !byCode.has(row.barcode)) byCode.set(row.barcode, row)
    byVariant.set(row.variant_id, row)
  }
  const index = { byCode, byVariant }
  indexes.set(products, index)
  return index
}

/** The rows that hold every word of the search, in the catalogue's order; all of them for an empty one. */
export function searchProducts(products: readonly TillProduct[], search: string): readonly TillProduct[] {
  const words = searchWords(search)
  if (!words.length) return products
  return products.filter((row) => {
    const text = searchText(row)
    return words.every((word) => text.includes(word))
  })
}

/** The row that a typed text names exactly, by its code or SKU. */
export function findExactly(products: readonly TillProduct[], text: string): TillProduct | undefined {
  const sought = text.trim()
  return (
    indexOf(products).byCode.get(sought) ??
    products.find(({ sku }) => sku.toLowerCase() === sought.toLowerCase())
  )
}
