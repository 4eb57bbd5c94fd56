import { decodeText } from '@/foundation/files/decode-text'
import { readProtectedText } from '@/foundation/files/spreadsheet-text'

const DELIMITERS = [',', ';', '\t', '|']
const LINES_LOOKED_AT = 20

/** How often each delimiter stands in the first lines that aren't blank, outside of quotation marks. */
function countDelimiters(text: string): Map<string, number>[] {
  const lines: Map<string, number>[] = []
  let counts = new Map<string, number>()
  let inQuotes = false
  let isBlank = true
  for (const character of text) {
    if (character === '"') inQuotes = !inQuotes
    if (inQuotes) continue
    if (/[\r\n]/.test(character) && !isBlank) {
      if (lines.push(counts) === LINES_LOOKED_AT) return lines
      counts = new Map()
      isBlank = true
    }
    if (character.trim()) isBlank = false
    if (DELIMITERS.includes(character)) counts.set(character, (counts.get(character) ?? 0) + 1)
  }
  return isBlank ? lines : [...lines, counts]
}

/**
 * What stands between the columns: spreadsheets write semicolons where the comma is the decimal mark. It also stands in
 * the line below, unlike the comma of a title.
 */
function delimiterOf(text: string): string {
  const lines = countDelimiters(text)
  const found = lines.map((counts) =>
    DELIMITERS.reduce((one, other) => ((counts.get(other) ?? 0) > (counts.get(one) ?? 0) ? other : one)),
  )
  return found.find((one, at) => lines[at]?.has(one) && lines[at + 1]?.has(one)) ?? found[0] ?? ','
}

/** Some templates explain their columns in a line above the headers. */
const isComment = (row: readonly string[]) =>
  row.filter(Boolean).length > 1 && row.every((cell) => !cell || cell.startsWith('#'))

const countFilled = (row: readonly string[]) => row.filter((cell) => cell.trim()).length
const isNumber = (cell: string) => /^[\d.,\s]*\d$/.test(cell)

/** Which row holds the headers. Reports have a title above them, and perhaps a date: a text or two where the others fill many cells. */
function headerRowOf(rows: readonly string[][]): number {
  const firstRows = rows.slice(0, LINES_LOOKED_AT)
  const counts = firstRows.map(countFilled)
  const usual = counts.toSorted((one, other) => one - other)[counts.length >> 1] ?? 0
  const at = counts.findIndex((count) => count > 2 || count > usual / 2)
  const isFound = at > 0 && !firstRows[at]?.some(isNumber)
  const first = isFound ? at : 0
  return rows[first] && isComment(rows[first]) ? first + 1 : first
}

interface CsvText {
  headers: string[]
  rows: string[][]
  /** Where a spreadsheet shows each of the rows. */
  rowNumbers: number[]
  /** What stands between the columns, where it isn't a comma. */
  delimiter?: string
}

/** The header row and the data rows of a CSV text; rows without any text are left out. */
export function parseCsvText(file: string): CsvText {
  // Spreadsheets obey the line "sep=;" and don't show it.
  const text = file.replace(/^\uFEFF?(sep=.\r?\n)?/i, '')
  const rows: string[][] = []
  const rowNumbers: number[] = []
  let rowNumber = 0
  let row: string[] = []
  let cell = ''
  let inQuotes = false
  let quoted = false

  const delimiter = delimiterOf(text)
  const endCell = () => {
    row.push(readProtectedText(quoted ? cell : cell.trim()))
    cell = ''
    quoted = false
  }
  const endRow = () => {
    endCell()
    rowNumber++
    if (row.some(Boolean)) {
      rows.push(row)
      rowNumbers.push(rowNumber)
    }
    row = []
  }

  for (let at = 0; at < text.length; at++) {
    const character = text[at] ?? ''
    if (character === '"' && inQuotes) {
      if (text[at + 1] === '"') {
        cell += '"'
        at++
        // Text right after it: the mark opens another cell, in a row below the one that was left open.
      } else if (cell.trim().includes('\n') && /[^\s,;|]/.test(text[at + 1] ?? '')) break
      else inQuotes = false
    } else if (inQuotes) {
      cell += character
    } else if (character === '"' && !cell.trim()) {
      // Further on it is an inch mark, as in 15" monitor, and would swallow the rows up to the next one.
      inQuotes = true
      quoted = true
    } else if (character === delimiter) {
      endCell()
    } else if (character === '\n' || character === '\r') {
      if (character === '\r' && text[at + 1] === '\n') at++
      endRow()
    } else {
      cell += character
    }
  }
  // Its cell has swallowed the rows below, which would be lost without a word.
  if (inQuotes && cell.trim().includes('\n')) throw new Error('A quotation mark is never closed.')
  if (cell || row.length > 0) endRow()
  const headerRow = headerRowOf(rows)
  return {
    headers: rows[headerRow] ?? [],
    rows: rows.slice(headerRow + 1),
    rowNumbers: rowNumbers.slice(headerRow + 1),
    ...(delimiter !== ',' && { delimiter }),
  }
}

export const readTextFile = async (file: Blob) => decodeText(await file.arrayBuffer())
