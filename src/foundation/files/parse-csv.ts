import { decodeText } from '@/foundation/files/decode-text'
import { readProtectedText } from '@/foundation/files/spreadsheet-text'

const DELIMITERS = [',', ';', '\t', '|']

/** What stands between the columns: spreadsheets write semicolons where the comma is the decimal mark. */
function delimiterOf(text: string): string {
  const counts = new Map(DELIMITERS.map((delimiter) => [delimiter, 0]))
  let inQuotes = false
  let isBlank = true
  for (const character of text) {
    if (character === '"') inQuotes = !inQuotes
    if (inQuotes) continue
    if (/[\r\n]/.test(character) && !isBlank) break
    if (character.trim()) isBlank = false
    const count = counts.get(character)
    if (count !== undefined) counts.set(character, count + 1)
  }
  return DELIMITERS.reduce((one, other) => ((counts.get(other) ?? 0) > (counts.get(one) ?? 0) ? other : one))
}

/** Some templates explain their columns in a line above the headers. */
const isComment = (row: readonly string[]) =>
  row.filter(Boolean).length > 1 && row.every((cell) => !cell || cell.startsWith('#'))

interface CsvText {
  headers: string[]
  rows: string[][]
  /** What stands between the columns, where it isn't a comma. */
  delimiter?: string
}

/** The header row and the data rows of a CSV text; rows without any text are left out. */
export function parseCsvText(text: string): CsvText {
  const rows: string[][] = []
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
    if (row.some(Boolean)) rows.push(row)
    row = []
  }

  for (let at = text.startsWith('\uFEFF') ? 1 : 0; at < text.length; at++) {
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
  const [headers = [], ...data] = rows[0] && isComment(rows[0]) ? rows.slice(1) : rows
  return { headers, rows: data, ...(delimiter !== ',' && { delimiter }) }
}

export const readTextFile = async (file: Blob) => decodeText(await file.arrayBuffer())
