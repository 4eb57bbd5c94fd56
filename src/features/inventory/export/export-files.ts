/*
 * Turns export rows and the selected columns into the content of a CSV, JSON, Excel or PDF file.
 * The CSV, Excel and PDF builders share one grid of cells in the given order of rows and columns,
 * while JSON gets keyed records. The text builders return at once and the other two return
 * promises, so a caller that picks a builder by format has to await the result.
 */
import { toCsv } from '@/foundation/files/csv'
import { writeWorkbook } from '@/foundation/files/write-workbook'
import { formatStoreDate } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'
import type { ExportColumn, ExportRow } from './export-columns'

const cellsOf = (rows: readonly ExportRow[], columns: readonly ExportColumn[]) =>
  rows.map((row) => columns.map((column) => column.value(row)))

export function buildExportCsv(rows: readonly ExportRow[], columns: readonly ExportColumn[]): string {
  // The labels come first, so an export without rows still has its heading line.
  return toCsv([columns.map(({ label }) => label), ...cellsOf(rows, columns)])
}

export function buildExportJson(rows: readonly ExportRow[], columns: readonly ExportColumn[]): string {
  // Records use a column's key, not its label, so two columns with the same key would keep only
  // the last value.
  const records = rows.map((row) => Object.fromEntries(columns.map(({ key, value }) => [key, value(row)])))
  return JSON.stringify(records, null, 2)
}

export function buildExportXlsx(
  rows: readonly ExportRow[],
  columns: readonly ExportColumn[],
): Promise<ArrayBuffer> {
  const lines = [columns.map(({ label }) => label), ...cellsOf(rows, columns)]
  return writeWorkbook([{ name: 'Inventory', lines }])
}

/** A column's minimum width, in points. */
const ROOM = { number: 48, text: 60 }
const MORE_ROOM: Record<string, number> = {
  name: 90,
  sku: 92,
  variant_attributes: 120,
  product_group: 90,
  seo_title: 120,
  seo_keywords: 120,
  gtin: 80,
  description: 160,
  seo_description: 160,
  image: 160,
  barcode: 80,
}

export async function buildExportPdf(
  rows: readonly ExportRow[],
  columns: readonly ExportColumn[],
  timeZone: string,
): Promise<ArrayBuffer> {
  // Loaded on demand, so the PDF code is needed only once somebody exports a PDF.
  const { buildTablePdf } = await import('@/shared/pdf/table-pdf')
  const lines = cellsOf(rows, columns)
  return buildTablePdf({
    title: 'Inventory Export Report',
    subtitle: `Export Date: ${formatStoreDate(serverNow(), timeZone)}`,
    columns: columns.map(({ key, label }, at) => {
      // One number is enough, so blank cells do not turn a numeric column into text. Without rows,
      // every column counts as text.
      const isNumeric = lines.some((line) => typeof line[at] === 'number')
      // A width set for the key wins: "sku" gets 92 even if its cells are numbers. Other keys get
      // 48 or 60.
      return { label, isNumeric, width: MORE_ROOM[key] ?? ROOM[isNumeric ? 'number' : 'text'] }
    }),
    rows: lines.map((line) => line.map(String)),
    total: `Total Products: ${rows.length}`,
  })
}
