import { utils, write } from '@e965/xlsx'

export interface SheetContent {
  name: string
  /** The headings first. A date's UTC time is what the cell shows. */
  lines: (string | number | boolean | Date)[][]
}

/** The maximum length of a cell. */
const LONGEST_CELL = 32_767
const DATE_FORMAT = 'yyyy-mm-dd hh:mm'

/** Column widths in characters: room for the longest text, within limits. */
export function fitSheetColumns(lines: SheetContent['lines']): { wch: number }[] {
  const longest = [10]
  for (const line of lines) {
    for (const [at, cell] of line.entries()) {
      longest[at] = Math.max(longest[at] ?? 10, (cell instanceof Date ? DATE_FORMAT : String(cell)).length)
    }
  }
  return longest.map((length) => ({ wch: Math.min(length + 2, 50) }))
}

const fitCell = (cell: SheetContent['lines'][number][number]) =>
  typeof cell === 'string' ? cell.slice(0, LONGEST_CELL) : cell

/** Texts are written as text cells, so that a spreadsheet evaluates none of them. */
export function buildWorkbook(sheets: readonly SheetContent[]): ArrayBuffer {
  const book = utils.book_new()
  for (const { name, lines } of sheets) {
    const sheet = utils.aoa_to_sheet(
      lines.map((line) => line.map(fitCell)),
      { dense: true, UTC: true, dateNF: DATE_FORMAT },
    )
    sheet['!cols'] = fitSheetColumns(lines)
    utils.book_append_sheet(book, sheet, name)
  }
  return write(book, { type: 'array', bookType: 'xlsx', compression: true })
}
