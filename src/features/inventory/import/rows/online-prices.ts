import { rowsAtBasePrice } from '@/services/products/online-price'
import type { ImportRow } from './row-record'

export const ONLINE_PRICES = ['online_price', 'online_sale_price'] as const

/**
 * A product has one online and one sale price for all its sizes. Where their rows differ, or some have none, it gets none,
 * as the price of one size would sell the others at a loss.
 */
export function clearUnevenPrices<Row extends ImportRow>(
  rows: readonly Row[],
  field: (typeof ONLINE_PRICES)[number],
  productOf: (row: Row) => string | undefined,
): readonly Row[] {
  const prices = new Map<string, number>()
  const uneven = new Set<string>()
  for (const row of rows) {
    const [product, price] = [productOf(row), row.record[field] ?? 0]
    if (!product) continue
    if (price !== (prices.get(product) ?? price)) uneven.add(product)
    prices.set(product, price)
  }
  return rows.map((row) =>
    uneven.has(productOf(row) ?? '') ? { ...row, record: { ...row.record, [field]: 0 } } : row,
  )
}

/** Takes an online or sale price that is the normal one for none. */
export function clearBasePrices<Row extends ImportRow>(
  rows: readonly Row[],
  field: (typeof ONLINE_PRICES)[number],
  basePriceOf: (row: Row) => number | null | undefined,
  productOf: (row: Row) => string | undefined,
): readonly Row[] {
  const baseRows = rowsAtBasePrice(rows, ({ record }) => record[field], basePriceOf, productOf)
  return rows.map((row) => (baseRows.has(row) ? { ...row, record: { ...row.record, [field]: 0 } } : row))
}
