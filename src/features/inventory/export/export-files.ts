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
  const isWide = columns.length > 8
  autoTable(pdf, {
    startY: MARGIN + 45,
    margin: MARGIN,
    theme: 'plain',
    styles: { font: 'helvetica', fontSize: 8, cellPadding: 3, ...(isWide && { cellWidth: 80 }) },
    headStyles: { lineColor: 180, lineWidth: { bottom: 1 } },
    // What the paper is too narrow for follows on pages of its own, beside the first column again.
    horizontalPageBreak: isWide,
    horizontalPageBreakRepeat: 0,
    head: [columns.map(({ label }) => pdfText(label))],
    body: cellsOf(rows, columns).map((line) => line.map((cell) => pdfText(String(cell)))),
  })
  write(`Total Products: ${rows.length}`, pdf.internal.pageSize.getHeight() - 30, 10, 'bold')
  return pdf.output('arraybuffer')
}
