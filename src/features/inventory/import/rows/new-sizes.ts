import { isSoldForOther, pricesSoldAsOne } from '@/services/products/online-price'
import type { InventoryItem } from '@/services/products/product-records'
import type { JoinedRow } from './product-rows'
import { plain } from './row-changes'

/** Whether a row and a product differ in what all sizes have alike. An empty cell says nothing. */
const isOther = ({ record, given }: JoinedRow, { brand, category_id }: InventoryItem) =>
  (given.has('brand') && plain(record.brand) !== plain(brand)) ||
  (given.has('category_id') && record.category_id !== category_id)

/**
 * The products, by name, that get further sizes from a list without a column for what belongs together. Where a size is
 * there already, the list means other goods of that name.
 */
export function productsWithNewSizes(
  newRows: readonly JoinedRow[],
  items: readonly InventoryItem[],
): Map<string, string> {
  const rowsByName = new Map<string, JoinedRow[]>()
  for (const row of newRows) {
    const [name, group] = [plain(row.record.name), plain(row.record.product_group)]
    if (name && (!group || group === name)) rowsByName.set(name, [...(rowsByName.get(name) ?? []), row])
  }
  const itemsByName = new Map<string, InventoryItem[]>()
  for (const item of items) {
    const name = plain(item.name)
    if (rowsByName.has(name)) itemsByName.set(name, [...(itemsByName.get(name) ?? []), item])
  }
  const products = new Map<string, string>()
  for (const [name, namesakes] of itemsByName) {
    const [first] = namesakes
    const rows = rowsByName.get(name) ?? []
    const sizes = [
      ...namesakes.map(({ variant_name }) => plain(variant_name)),
      ...rows.map(({ record }) => plain(record.variant_name)),
    ]
    const prices = first && pricesSoldAsOne(namesakes).get(first.product_id)
    const isProduct =
      first?.has_variants &&
      namesakes.every(({ product_id }) => product_id === first.product_id) &&
      new Set(sizes).size === sizes.length &&
      rows.every(
        (row) => row.record.variant_name && !isOther(row, first) && !isSoldForOther(row.record.price, prices),
      )
    if (isProduct) products.set(name, first.product_id)
  }
  return products
}
