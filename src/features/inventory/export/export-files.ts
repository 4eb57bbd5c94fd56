import type { ExportColumn, ExportRow } from '@/features/inventory/export/export-columns'
import { toCsv } from '@/foundation/csv'
import { formatStoreDate } from '@/foundation/dates'
import { pdfText } from '@/foundation/pdf-text'
import { writeWorkbook } from '@/foundation/write-workbook'

const cellsOf = (rows: readonly ExportRow[], columns: readonly ExportColumn[]) =>
  rows.map((row) => columns.map((column) => column.value(row)))

export function buildExportCsv(rows: readonly ExportRow[], columns: readonly ExportColumn[]): string {
  return toCsv([columns.map(({ label }) => label), ...cellsOf(rows, columns)])
}

export function buildExportJson(rows: readonly ExportRow[], columns: readonly ExportColumn[]): string {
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

const MARGIN = 50
/** The least room of a column, in points. */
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
  const [{ jsPDF }, { autoTable }] = await Promise.all([import('jspdf'), import('jspdf-autotable')])
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' })
  const write = (text: string, y: number, size: number, style: 'bold' | 'normal') =>
    pdf.setFont('helvetica', style).setFontSize(size).text(text, MARGIN, y)
  write('Inventory Export Report', MARGIN, 16, 'bold')
  write(`Export Date: ${formatStoreDate(new Date(), timeZone)}`, MARGIN + 30, 10, 'normal')
  const lines = cellsOf(rows, columns)
  const isNumeric = columns.map((_, at) => lines.some((line) => typeof line[at] === 'number'))
  const widths = columns.map(({ key }, at) => MORE_ROOM[key] ?? ROOM[isNumeric[at] ? 'number' : 'text'])
  const isWide = widths.reduce((sum, width) => sum + width, 0) > pdf.internal.pageSize.getWidth() - 2 * MARGIN
  autoTable(pdf, {
    startY: MARGIN + 45,
    margin: MARGIN,
    theme: 'plain',
    styles: { font: 'helvetica', fontSize: 7.5, cellPadding: { vertical: 3, horizontal: 4 } },
    headStyles: { lineColor: 0, lineWidth: { bottom: 1 }, valign: 'bottom' },
    bodyStyles: { lineColor: 225, lineWidth: { bottom: 0.5 } },
    rowPageBreak: 'avoid',
    columnStyles: Object.fromEntries(
      widths.map((width, at) => [
        at,
        isNumeric[at]
          ? { halign: 'right', cellWidth: width }
          : { [isWide ? 'cellWidth' : 'minCellWidth']: width },
      ]),
    ),
    // What the paper is too narrow for follows on pages of its own, beside the first column again.
    horizontalPageBreak: isWide,
    horizontalPageBreakRepeat: 0,
    head: [
      columns.map(({ label }, at) => ({
        content: pdfText(label),
        styles: { halign: isNumeric[at] ? 'right' : 'left' },
      })),
    ],
    body: lines.map((line) => line.map((cell) => pdfText(String(cell)))),
  })
  write(`Total Products: ${rows.length}`, pdf.internal.pageSize.getHeight() - 30, 10, 'bold')
  return pdf.output('arraybuffer')
}
