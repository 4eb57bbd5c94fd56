import { headerWords } from '@/services/products/column-names'
import { type DateOrder, dateOrderOf, SALE_DATES } from '@/services/products/sale-period'
import type { ImportFile, ImportTarget } from './target-fields'

/** A first and a last day beside a "Sale price" are those of the sale. One alone may be that of anything. */
const PLAIN_DATES = [
  ['start date', 'end date'],
  ['start', 'end'],
  ['date from', 'date to'],
  ['from date', 'to date'],
  ['from', 'to'],
  ['from', 'until'],
  ['valid from', 'valid to'],
  ['valid from', 'valid until'],
  ['valid from', 'valid till'],
]

function plainDatesIn(words: readonly string[]): number[] {
  if (!words.some((name) => /\b(sale|special|promo|promotion|offer|discount) price\b/.test(name)))
    return [-1, -1]
  const pairs = PLAIN_DATES.map((names) => names.map((name) => words.indexOf(name)))
  return pairs.find((pair) => !pair.includes(-1)) ?? [-1, -1]
}

interface SaleDates {
  /** One column with both days, or one for each. */
  columns: number[]
  order?: DateOrder
  /** A date that the file alone doesn't explain. */
  unclear?: string
}

/** Where a file says when its sale prices count, and how it writes those dates. */
export function saleDatesOf({ headers, rows, dateOrder }: ImportFile): SaleDates {
  const words = headers.map((header) => headerWords(header).trim())
  const period = words.indexOf('sale price effective date')
  if (period >= 0) return { columns: [period] }
  const named = SALE_DATES.map((names) => words.findIndex((name) => names.includes(name)))
  const columns = named.some((column) => column >= 0) ? named : plainDatesIn(words)
  const { order, unclear } = dateOrderOf(
    rows.flatMap((cells) => columns.map((column) => cells[column] ?? '')),
  )
  return { columns, order: unclear ? dateOrder : order, unclear }
}

interface Column {
  targetField: ImportTarget
  sampleValue?: string
}

/** A date that the merchant has to explain, if the file's sale prices are imported. */
export const unclearSaleDate = (file: ImportFile, mappings: readonly Column[]) =>
  mappings.some(({ targetField, sampleValue }) => targetField === 'online_sale_price' && sampleValue)
    ? saleDatesOf(file).unclear
    : undefined
