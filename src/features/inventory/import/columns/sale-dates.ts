import { headerWords } from '@/services/products/column-names'
import { type DateOrder, dateOrderOf, SALE_DATES } from '@/services/products/sale-period'
import type { ImportFile, ImportTarget } from './target-fields'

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
  const columns = SALE_DATES.map((names) => words.findIndex((name) => names.includes(name)))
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
