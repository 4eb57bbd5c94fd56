import { INK, ink, MARGIN, ReportPdf, WIDTH } from '@/shared/reports/report-pdf'

export interface PdfSection {
  heading: string
  /** A smaller heading, for a table that belongs to the one before. */
  isMinor?: boolean
  /** The section starts a new page once the page is filled below this line, in millimetres from the top. */
  breakLine?: number
  columns: string[]
  /** Millimetres; equal columns across the page without them. */
  widths?: number[]
  /** The indexes of the columns that are aligned right. */
  numeric?: number[]
  rows: (string | number)[][]
  size: number
  headerFill?: [red: number, green: number, blue: number]
}

const LEFT = 14
const PAGE_HEIGHT = 297

/** A title, two or three lines under it, then one striped table for each section that has rows. */
export async function buildSectionedPdf(
  fileName: string,
  [title, period, generated, note]: readonly [string, string, string, string?],
  sections: PdfSection[],
): Promise<File> {
  const pdf = await ReportPdf.blank()
  await pdf.text(title, WIDTH / 2, 20, { size: 20, align: 'center' })
  await pdf.text(period, WIDTH / 2, 30, { size: 12, align: 'center' })
  await pdf.text(generated, WIDTH / 2, 38, { size: 12, align: 'center' })
  if (note) await pdf.text(note, WIDTH / 2, 45, { size: 10, align: 'center' })
  pdf.y = 55
  for (const section of sections.filter(({ rows }) => rows.length > 0)) {
    const { columns, widths, numeric, breakLine = 240, isMinor, headerFill = [66, 139, 202] } = section
    // At least the heading, the head row and a first row stay together.
    pdf.need(Math.max(PAGE_HEIGHT - MARGIN - breakLine, 30))
    await pdf.text(section.heading, LEFT, pdf.y, { size: isMinor ? 14 : 16 })
    pdf.y += isMinor ? 8 : 10
    await pdf.table({
      margin: LEFT,
      padding: 1.8,
      size: section.size,
      columns: columns.map((_, index) => ({
        width: widths?.[index] ?? (WIDTH - 2 * LEFT) / columns.length,
        numeric: numeric?.includes(index),
      })),
      head: { cells: columns, fill: ink(...headerFill) },
      rows: section.rows.map((row, index) => ({
        cells: row.map(String),
        fill: index % 2 === 0 ? INK.pale : undefined,
      })),
    })
    pdf.y += 15
  }
  return pdf.toFile(fileName)
}
