/*
 * Draws A4 reports with pdf-lib, taking positions in millimetres from the top left and turning
 * them into points from the bottom left at each drawing call. A report begins with `blank` or
 * `start`, is filled with text, boxes and tables, and ends in `toFile`. The methods share the
 * current page and `y`, the height reached so far: `paragraph` and `table` move `y` on, while
 * `text` and `box` draw where they are told and leave it. Await each asynchronous call before the
 * next, or two of them would work with the same page and `y` at once.
 */
import { PageSizes, PDFDocument, type PDFPage, type RGB, rgb } from '@cantoo/pdf-lib'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'
import { openStoreDay } from '@/services/reports/open-store-day'
import { loadLogoImage } from '@/shared/pdf/document-images'
import { createTextSetter, type SetLine, type SetText } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'
import type { ReportContext } from './report-files'

/** Points in a millimetre. */
export const MM = 72 / 25.4
export const WIDTH = 210
const HEIGHT = 297
export const MARGIN = 20
/** After so many rows the browser gets a turn to render. */
const ROWS_AT_ONCE = 250

/**
 * Channels run from 0 to 255 and are scaled to the 0 to 1 that pdf-lib takes. One argument gives a
 * grey: `ink(51)` is 0.2 in all three.
 */
export const ink = (red: number, green = red, blue = red) => rgb(red / 255, green / 255, blue / 255)

export const INK = {
  black: ink(0),
  text: ink(40),
  charcoal: ink(51),
  subtitle: ink(80),
  rule: ink(100),
  grid: ink(200),
  grey: ink(220),
  pale: ink(245),
  white: ink(255),
  green: ink(22, 163, 74),
  red: ink(239, 68, 68),
  indigo: ink(79, 70, 229),
}

interface TextStyle {
  /** In points. */
  size: number
  bold?: boolean
  color?: RGB
}

export interface TableRow extends Partial<TextStyle> {
  /** With fewer cells than columns, the first spans those that are left over. */
  cells: string[]
  fill?: RGB
}

/**
 * `size` is in points, widths, `padding` and `margin` in millimetres. `margin` is the left edge,
 * the space kept free at the foot and the top of each page that is added.
 */
interface Table {
  columns: { width: number; numeric?: boolean }[]
  head: TableRow
  rows: TableRow[]
  size: number
  padding: number
  margin?: number
  /** The width of the grid's lines; none without it. */
  grid?: number
}

/**
 * A row already placed and wrapped but not yet drawn, so that `table` knows its height beforehand
 * and can draw it in slices.
 */
interface SetRow {
  row: TableRow
  size: number
  cells: { x: number; width: number; numeric?: boolean; lines: SetText[] }[]
  lineCount: number
}

/**
 * The height of a line in millimetres for a size in points: 10 pt gives 11.5 pt, about 4.06 mm.
 */
const leadingOf = (size: number) => (size * 1.15) / MM

/** An A4 report. Lengths are millimetres from the top left. */
export class ReportPdf {
  y = MARGIN
  private page: PDFPage
  private readonly document: PDFDocument
  private readonly setLine: SetLine

  /**
   * Private because the text setter has to be awaited first, which `blank` does. The first page is
   * added here, so there is a page to draw on from the start.
   */
  private constructor(document: PDFDocument, setLine: SetLine) {
    this.document = document
    this.setLine = setLine
    this.page = document.addPage(PageSizes.A4)
  }

  static async blank() {
    const document = await PDFDocument.create()
    return new ReportPdf(document, await createTextSetter(document))
  }

  /** With the store's heading, and a `note` as its last line; leaves `y` at the rule under it. */
  static async start(
    { storeName, timeZone, note }: ReportContext,
    title: string,
    subtitle: string,
    { logoUrl }: { logoUrl?: string | null } = {},
  ) {
    const pdf = await ReportPdf.blank()
    const generatedText = `Generated: ${formatStoreDateTime(serverNow(), timeZone)}`
    const logo = await loadLogoImage(pdf.document, logoUrl)
    if (logo) {
      // Fits the logo into a square of 18 mm. pdf-lib places an image by its lower edge, so its
      // height is taken off to keep the top 14 mm below the page's edge.
      const size = logo.scaleToFit(18 * MM, 18 * MM)
      pdf.page.drawImage(logo, { x: MARGIN * MM, y: (HEIGHT - 14) * MM - size.height, ...size })
    }
    // A logo moves the name 24 mm to the right, and `room` shrinks by as much: the name ends at
    // 125 mm at the latest either way, clear of the time on the right.
    const indent = logo ? 24 : 0
    await pdf.text(storeName || 'Your Business Store', MARGIN + indent, 20, {
      size: 16,
      bold: true,
      room: 105 - indent,
    })
    await pdf.text(generatedText, WIDTH - MARGIN, 20, { size: 10, align: 'right' })
    await pdf.text(title, WIDTH / 2, 35, { size: 20, bold: true, color: INK.black, align: 'center' })
    await pdf.text(subtitle, WIDTH / 2, 43, { size: 12, color: INK.subtitle, align: 'center' })
    if (note) await pdf.text(note, WIDTH / 2, 50, { size: 10, color: ink(120), align: 'center' })
    pdf.y = note ? 62 : 58
    pdf.box(MARGIN, pdf.y - 0.4, WIDTH - 2 * MARGIN, 0.8, { fill: INK.rule })
    return pdf
  }

  /** One line on the baseline `y`, set smaller where it is wider than `room`. */
  async text(
    text: string,
    x: number,
    y: number,
    style: TextStyle & { align?: 'center' | 'right'; room?: number },
  ) {
    const { bold, color = INK.text, align, room = WIDTH - 2 * MARGIN } = style
    const line = await this.setLine(text, bold)
    const size = Math.min(style.size, (room * MM) / line.width)
    const shift = align ? (line.width * size) / (align === 'center' ? 2 : 1) : 0
    line.draw(this.page, x * MM - shift, (HEIGHT - y) * MM, size, color)
  }

  /** Wraps between the margins, from the baseline `y` on; leaves `y` a line further down. */
  async paragraph(text: string, { size, leading }: { size: number; leading: number }) {
    // No page is added here, so `need` has to make room for a long text beforehand.
    for (const line of await wrapText(this.setLine, text, { size }, (WIDTH - 2 * MARGIN) * MM)) {
      line.draw(this.page, MARGIN * MM, (HEIGHT - this.y) * MM, size, INK.text)
      this.y += leading
    }
  }

  box(
    x: number,
    top: number,
    width: number,
    height: number,
    look: { fill?: RGB; border?: number; borderColor?: RGB; radius?: number },
  ) {
    const { fill, border, borderColor = INK.grid, radius = 0 } = look
    // `drawRow` counts on this for tables with neither fill nor grid.
    if (!fill && !border) return
    this.page.drawRectangle({
      x: x * MM,
      y: (HEIGHT - top - height) * MM,
      width: width * MM,
      height: height * MM,
      rx: radius * MM,
      ry: radius * MM,
      color: fill,
      ...(border && { borderWidth: border * MM, borderColor }),
    })
  }

  /** Starts a new page unless this much room is left. */
  need(height: number) {
    // The limit is 277 mm: at a `y` of 250, a height of 27 still fits and 28 starts a page.
    if (this.y + height > HEIGHT - MARGIN) this.newPage(MARGIN)
  }

  /** Draws from `y` on, over as many pages as it takes and with its head on each; leaves `y` at its end. */
  async table(table: Table) {
    const { margin = MARGIN, padding } = table
    // The head's own style comes last and so wins over bold and white.
    const head = await this.setRow(table, { bold: true, color: INK.white, ...table.head })
    this.drawRow(table, head, 0, head.lineCount)
    for (const [index, row] of table.rows.entries()) {
      const set = await this.setRow(table, row)
      // A function, since `y` changes with a new page and the head on it. With a margin of 20, a
      // padding of 2 and 10 pt text, a `y` of 257 leaves 16 mm, which holds 3 lines.
      const linesFitting = () => Math.floor((HEIGHT - margin - this.y - 2 * padding) / leadingOf(set.size))
      // Only a row that is taller than a page is split.
      for (let first = 0; first < set.lineCount; ) {
        // A row that does not fit moves to a new page whole. If a page holds 60 lines, one of 100
        // is drawn as 60 and 40. Under the head there must be space for at least one line, as
        // `first` advances by `count` alone.
        if (linesFitting() < set.lineCount - first) {
          this.newPage(margin)
          this.drawRow(table, head, 0, head.lineCount)
        }
        const count = Math.min(set.lineCount - first, linesFitting())
        this.drawRow(table, set, first, count)
        first += count
      }
      if (index % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await new Promise((resume) => setTimeout(resume))
    }
  }

  async toFile(report: string): Promise<File> {
    const bytes = new Uint8Array(await this.document.save())
    return new File([bytes], `${report}-${openStoreDay()}.pdf`, { type: 'application/pdf' })
  }

  private newPage(top: number) {
    this.page = this.document.addPage(PageSizes.A4)
    this.y = top
  }

  private async setRow(
    { columns, padding, margin = MARGIN, size: bodySize }: Table,
    row: TableRow,
  ): Promise<SetRow> {
    const size = row.size ?? bodySize
    // With 5 columns and 3 cells the span is 3: the first cell covers three columns, the others
    // stand under the last two. A row without cells becomes one empty cell across the full width.
    const span = columns.length - row.cells.length + 1
    const first = { ...columns[0], width: columns.slice(0, span).reduce((sum, { width }) => sum + width, 0) }
    const cells: SetRow['cells'] = []
    let x = margin
    for (const [at, column] of [first, ...columns.slice(span)].entries()) {
      const text = row.cells[at] ?? ''
      // An amount is never wrapped: `drawRow` sets it smaller instead.
      const lines = column.numeric
        ? [await this.setLine(text, row.bold)]
        : await wrapText(this.setLine, text, { size, bold: row.bold }, (column.width - 2 * padding) * MM)
      cells.push({ ...column, x, lines })
      x += column.width
    }
    // At least 1, so that an empty row keeps the height of a line and the loop in `table` draws
    // it.
    return { row, size, cells, lineCount: Math.max(1, ...cells.map(({ lines }) => lines.length)) }
  }

  /**
   * Draws `count` lines of each cell from `first` on. Cells with fewer lines still get a box of
   * the full height, which keeps the grid closed.
   */
  private drawRow({ padding, grid }: Table, { row, size, cells }: SetRow, first: number, count: number) {
    const leading = leadingOf(size)
    const height = count * leading + 2 * padding
    for (const { x, width, numeric, lines } of cells) {
      this.box(x, this.y, width, height, { fill: row.fill, border: grid })
      for (const [at, line] of lines.slice(first, first + count).entries()) {
        // 16 mm between the paddings are about 45 pt: an amount 5 wide at 1 point is set at 9 pt
        // instead of 10.
        const fitted = Math.min(size, ((width - 2 * padding) * MM) / line.width)
        const left = numeric ? (x + width - padding) * MM - line.width * fitted : (x + padding) * MM
        const baseline = this.y + padding + (at + 0.8) * leading
        line.draw(this.page, left, (HEIGHT - baseline) * MM, fitted, row.color ?? INK.text)
      }
    }
    // Moved after the last cell, because the cells of a row share the same top.
    this.y += height
  }
}
