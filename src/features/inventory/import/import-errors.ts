import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { toCsv } from '@/foundation/files/csv'
import { saveFile } from '@/foundation/files/save-file'
import type { ColumnMapping } from './columns/column-mapping'
import type { ImportFile } from './columns/target-fields'
import { duplicateSkuText, isAmbiguous, isNotSold, type PlannedRow } from './import-plan'

/** A row that was not imported. */
export interface ImportFailure {
  row: number
  /** Where the merchant's spreadsheet shows it. */
  shownRow: number
  sku: string
  name: string
  reason: string
  /** The run was interrupted before it reached the row. */
  interrupted?: boolean
  /** A new size of goods that the store keeps one by one, which is to join none of them. */
  isSeparate?: boolean
}

/** Of goods that the store doesn't sell: left out on purpose. */
export const isLeftOut = ({ reason }: ImportFailure) => isNotSold(reason)

/** The assistant may know how to correct it. */
export const isFixable = ({ interrupted, reason }: ImportFailure) =>
  !interrupted && !isNotSold(reason) && !isAmbiguous(reason)

export const failureOf = (
  { number, shownNumber, record, role, group }: PlannedRow,
  reason: string,
): ImportFailure => ({
  ...(role === 'goods' && record.product_group && !group && { isSeparate: true }),
  row: number,
  shownRow: shownNumber,
  sku: record.sku ?? '',
  name: record.name ?? '',
  reason,
})

/** A user-facing message for a backend rejection. */
export function explainImportError(error: unknown, sku: string): string {
  const { message, details, hint, code } = normalizeBackendError(error)
  const text = [message, details, hint, code].filter(Boolean).join(' — ')
  const lowerText = text.toLowerCase()
  // The backend's message names the duplicate barcode.
  if (lowerText.startsWith('barcode ')) return message
  if (
    lowerText.includes('product_variants_sku_key') ||
    /duplicate.*sku|unique.*sku|already exists/.test(lowerText)
  ) {
    return duplicateSkuText(sku)
  }
  if (/23505|duplicate key/.test(lowerText))
    return `Duplicate value conflicts with an existing record (SKU '${sku}')`
  if (/violates foreign key|23503/.test(lowerText))
    return 'References a category/subcategory that does not exist'
  if (/not-null|23502/.test(lowerText)) return 'A required field is missing'
  return message || text || 'Unknown error'
}

/** With the delimiter of the merchant's own file, so that the same spreadsheet opens it. */
const csvFile = (name: string, rows: string[][], { delimiter }: ImportFile) =>
  new File([toCsv(rows, delimiter)], `${name}-${Date.now()}.csv`, { type: 'text/csv;charset=utf-8;' })

/** A row as it was read, with a cell under every header. */
const cellsOf = ({ headers, rows }: ImportFile, row: number) =>
  headers.map((_, column) => rows[row - 1]?.[column] ?? '')

interface FailedRows {
  file: ImportFile
  failures: readonly ImportFailure[]
  mappings: readonly ColumnMapping[]
  /** The products that the file's groups have become. */
  groups: ReadonlyMap<string, string>
}

/** The rows of products that the failed sizes name as their parents, and that no size has made yet. */
function parentRows({ file, failures, mappings, groups }: FailedRows): number[] {
  const columnOf = (target: string) =>
    file.headers.indexOf(mappings.find(({ targetField }) => targetField === target)?.sourceField || '\0')
  const [sku, group] = [columnOf('sku'), columnOf('product_group')]
  const textOf = (cells: readonly string[] | undefined, column: number) =>
    cells?.[column]?.trim().toLowerCase() ?? ''
  const failedRows = new Set(failures.map(({ row }) => row))
  const soughtGroups = new Set(failures.map(({ row }) => textOf(file.rows[row - 1], group)))
  for (const knownGroup of ['', ...groups.keys()]) soughtGroups.delete(knownGroup)
  return file.rows.flatMap((cells, index) => {
    const isParent = !textOf(cells, group) && soughtGroups.has(textOf(cells, sku))
    return isParent && !failedRows.has(index + 1) ? index + 1 : []
  })
}

/**
 * The failed rows, each with its reason at the end: once corrected, the file can be imported as it is. Its groups go by
 * the ids of their products, as in an export, so that the rows join them.
 */
export function errorCsvFile(failedRows: FailedRows): File {
  const { file, failures, mappings, groups } = failedRows
  const group = mappings.find(({ targetField }) => targetField === 'product_group')?.sourceField
  const column = group ? file.headers.indexOf(group) : -1
  // In a column that holds the names too, the ids would rename the products.
  const isShared = column >= 0 && mappings.filter(({ sourceField }) => sourceField === group).length > 1
  const idOr = (cell = '') => groups.get(cell.trim().toLowerCase()) ?? cell
  const separateRows = new Set(failures.flatMap(({ row, isSeparate }) => (isSeparate ? row : [])))
  const cells = (row: number) => {
    const readCells = cellsOf(file, row)
    const groupCell = separateRows.has(row) ? '' : idOr(readCells[column])
    return isShared
      ? [...readCells, groupCell]
      : readCells.map((cell, at) => (at === column ? groupCell : cell))
  }
  const report = [
    [...file.headers, ...(isShared ? ['Product Group'] : []), 'error_reason'],
    ...parentRows(failedRows).map((row) => [...cells(row), '']),
    ...failures.map(({ row, reason }) => [...cells(row), reason]),
  ]
  return csvFile('import-errors', report, file)
}

export const downloadErrorCsv = (failed: FailedRows) => saveFile(errorCsvFile(failed), { asGiven: true })

export function downloadErrorReasons(failures: readonly ImportFailure[]): void {
  const lines = failures.map(
    ({ shownRow, sku, reason }) => `Row ${shownRow} (SKU ${sku || 'N/A'}): ${reason}`,
  )
  const name = `import-errors-${Date.now()}.txt`
  saveFile(new File([lines.join('\n')], name, { type: 'text/plain;charset=utf-8;' }))
}

export const downloadRows = (file: ImportFile, rows: readonly number[]) =>
  saveFile(csvFile('import-skipped', [file.headers, ...rows.map((row) => cellsOf(file, row))], file), {
    asGiven: true,
  })
