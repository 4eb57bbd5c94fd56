import { PageSizes, PDFDocument, type PDFPage, rgb } from '@cantoo/pdf-lib'
import { createTextSetter, type SetText } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'

export interface TableColumn {
  label: string
  /** The least room, in points. */
  width: number
  isNumeric: boolean
}

export interface TableReport {
  title: string
  subtitle: string
  columns: readonly TableColumn[]
  rows: readonly (readonly string[])[]
  /** At the foot of the last page. */
  total: string
}

interface PlacedColumn extends TableColumn {
  /** Of its cell in a row. */
  index: number
}

const [WIDTH, HEIGHT] = PageSizes.A4
const MARGIN = 50
const ROOM = WIDTH - 2 * MARGIN
const SIZE = 7.5
const LEADING = 9.5
const PADDING = 4
const BLACK = rgb(0, 0, 0)
const PALE = rgb(0.88, 0.88, 0.88)
/** After so many rows the page gets a turn to draw itself. */
const ROWS_AT_ONCE = 250

const sum = (numbers: number[]) => numbers.reduce((total, one) => total + one, 0)
const widthOf = (columns: readonly TableColumn[]) => sum(columns.map(({ width }) => width))

/** What the paper is too narrow for follows on pages of its own, beside the first column again. */
function partColumns([first, ...others]: PlacedColumn[]): PlacedColumn[][] {
  if (!first) return []
  let part = [first]
  const parts = [part]
  for (const column of others) {
    if (widthOf(part) + column.width > ROOM) {
      part = [first]
      parts.push(part)
    }
    part.push(column)
  }
  return parts
}

/** Room that is left goes to the texts, and most to the longest. */
function widen(columns: PlacedColumn[], rows: TableReport['rows']): PlacedColumn[] {
  const needs = columns.map(({ index, isNumeric }) =>
    isNumeric ? 1 : 1 + sum(rows.map((row) => row[index]?.length ?? 0)) ** 2,
  )
  const share = (ROOM - widthOf(columns)) / sum(needs)
  return columns.map((column, at) => ({ ...column, width: column.width + share * (needs[at] ?? 0) }))
}

/** A table on A4 pages, with its heading on each. No cell is cut: long ones take more lines. */
export async function buildTablePdf({
  title,
  subtitle,
  columns,
  rows,
  total,
}: TableReport): Promise<ArrayBuffer> {
  const document = await PDFDocument.create()
  const setLine = await createTextSetter(document)
  let page: PDFPage = document.addPage(PageSizes.A4)
  let y = HEIGHT - MARGIN - 45

  const write = async (text: string, at: number, size: number, bold: boolean) =>
    (await setLine(text, bold)).draw(page, MARGIN, at, size, BLACK)

  async function setRow(part: PlacedColumn[], cells: readonly string[], bold: boolean): Promise<SetText[][]> {
    const set: SetText[][] = []
    for (const { index, width } of part) {
      set.push(await wrapText(setLine, cells[index] ?? '', { size: SIZE, bold }, width - 2 * PADDING))
    }
    return set
  }

  /** `onFull` turns the page, and the heading has none. Only a row of half a page or more is parted. */
  function drawRow(part: PlacedColumn[], cells: SetText[][], onFull?: () => void) {
    const lines = Math.max(1, ...cells.map(({ length }) => length))
    const height = lines * LEADING + 2 * PADDING
    if (y - height < MARGIN && height < HEIGHT / 2) onFull?.()
    y -= PADDING / 2
    for (let first = 0; first < lines; ) {
      if (y - LEADING < MARGIN) onFull?.()
      const count = Math.min(lines - first, Math.max(1, Math.floor((y - MARGIN) / LEADING)))
      let x = MARGIN
      for (const [at, { width, isNumeric }] of part.entries()) {
        for (const [line, text] of (cells[at] ?? []).slice(first, first + count).entries()) {
          const indent = isNumeric ? width - PADDING - text.width * SIZE : PADDING
          text.draw(page, x + indent, y - (line + 1) * LEADING, SIZE, BLACK)
        }
        x += width
      }
      y -= count * LEADING
      first += count
    }
    y -= PADDING + 1
    const rule = onFull ? { thickness: 0.5, color: PALE } : { thickness: 1, color: BLACK }
    page.drawLine({ start: { x: MARGIN, y }, end: { x: WIDTH - MARGIN, y }, ...rule })
  }

  await write(title, HEIGHT - MARGIN, 16, true)
  await write(subtitle, HEIGHT - MARGIN - 30, 10, false)
  const labels = columns.map(({ label }) => label)
  for (const [at, narrow] of partColumns(columns.map((column, index) => ({ ...column, index }))).entries()) {
    const part = widen(narrow, rows)
    const heading = await setRow(part, labels, true)
    const turnPage = () => {
      page = document.addPage(PageSizes.A4)
      y = HEIGHT - MARGIN
      drawRow(part, heading)
    }
    if (at === 0) drawRow(part, heading)
    else turnPage()
    for (const [number, row] of rows.entries()) {
      drawRow(part, await setRow(part, row, false), turnPage)
      if (number % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await new Promise((resume) => setTimeout(resume))
    }
  }
  await write(total, 30, 10, true)
  return new Uint8Array(await document.save()).buffer
}
