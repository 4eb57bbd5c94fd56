import { isTotal } from '@/services/products/column-names'
import { categoryFinder, type NamedCategory } from './columns/category-names'
import type { ColumnMapping } from './columns/column-mapping'
import { type ImportFile, type ImportTarget, isHeadingRow } from './columns/target-fields'
import { phoneReader } from './rows/phones'
import { joinProductRows } from './rows/product-rows'
import { rowReader } from './rows/row-record'

export interface MissingValues {
  /** What the file calls categories that the store doesn't have; empty for products without one. */
  categories: string[]
  /** Rows without a stock, or with one below 0. */
  uncounted: number
}

const LOOKED_AT = new Set<ImportTarget>([
  'name',
  'sku',
  'category_id',
  'price',
  'stock',
  'image',
  'barcode',
  'product_group',
  'variant_name',
])

/** What new products need and a file without answers leaves out, for which the merchant can give one. */
export function missingValues(
  file: ImportFile,
  mappings: readonly ColumnMapping[],
  categories: readonly NamedCategory[],
): MissingValues {
  const readRow = rowReader(
    file,
    mappings.filter(({ targetField }) => LOOKED_AT.has(targetField)),
    categoryFinder(categories),
  )
  const categoryIds = new Set(categories.map(({ id }) => id))
  const goods = joinProductRows(file.rows.map((_, index) => readRow(index + 1))).filter(
    ({ number, role, record }) =>
      role === 'goods' && !isTotal(record.sku) && !isHeadingRow(file.rows[number - 1] ?? []),
  )
  const usedCategories = new Set(goods.map(({ record }) => record.category_id ?? ''))
  const asPhone = phoneReader(goods)
  return {
    categories: [...usedCategories].filter((category) => !categoryIds.has(category)),
    uncounted: goods.filter((row) =>
      row.given.has('stock') ? (row.record.stock ?? 0) < 0 : !asPhone(row, null).record.scannedBarcodes,
    ).length,
  }
}
