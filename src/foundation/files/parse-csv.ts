import { decodeText } from '@/foundation/files/decode-text'
import { headerRowOf, LINES_LOOKED_AT } from '@/foundation/files/header-row'
import { isFormulaError, readProtectedText } from '@/foundation/files/spreadsheet-text'

const DELIMITERS = [',', ';', '\t', '|']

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

interface CsvText {
  headers: string[]
  rows: string[][]
  /** Where a spreadsheet shows each of the rows. */
  rowNumbers: number[]
  /** What stands between the columns, where it isn't a comma. */
  delimiter?: string
}

/** How a spreadsheet saves the 0 of a column that is formatted for accounting. Who types a dash types no blanks around it. */
const ACCOUNTING_ZERO = /^ +- {2,}$/

/** Without marks of direction, which Hebrew and Arabic texts bring along: they are no part of a code. */
export const withoutDirections = (text: string) =>
  text.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')

/**
 * The header row and the data rows of a CSV text; rows without any text are left out. Some programs don't double the inch marks
 * in their quoted cells (`isBare`): there a mark ends a cell only before the next one.
 */
export function parseCsvText(file: string, isBare = false): CsvText {
  // Spreadsheets obey the line "sep=;" and don't show it. Some phones write an accent apart from its letter.
  const text = withoutDirections(file.normalize().replace(/^\uFEFF?(sep=.\r?\n)?/i, ''))
  const rows: string[][] = []
  const rowNumbers: number[] = []
  let rowNumber = 0
  let row: string[] = []
  let cell = ''
  let inQuotes = false
  let quoted = false

  const delimiter = delimiterOf(text)
  const mayEnd = (at: number) => at >= text.length || `${delimiter}\r\n`.includes(text[at] ?? '')
  const hasTextFrom = (at: number) => {
    let next = at
    while (text[next] === ' ') next++
    return !mayEnd(next)
  }
  /** The cell goes on behind its inch mark: the next mark beside a delimiter closes it, and opens no other. */
  const isClosedLater = (at: number) => {
    for (let next = at; next < text.length && !/[\r\n]/.test(text[next] ?? ''); next++) {
      if (text[next] !== '"') continue
      if (text[next - 1] === delimiter) return false
      if (mayEnd(next + 1)) return true
    }
    return false
  }
  const endCell = () => {
    // It holds the start of another cell.
    if (isBare && quoted && cell.includes('\n') && (cell.includes(`${delimiter}"`) || cell.includes('\n"')))
      throw new Error('A quotation mark is never closed.')
    if (!quoted && ACCOUNTING_ZERO.test(cell)) cell = '0'
    if (!quoted && isFormulaError(cell)) cell = ''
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
      if (text[at + 1] === '"' || (isBare && !mayEnd(at + 1))) {
        cell += '"'
        if (text[at + 1] === '"') at++
        if (isBare && mayEnd(at + 1)) inQuotes = false
        // Nobody who doubles them writes text behind a closed cell.
      } else if (!isBare && hasTextFrom(at + 1) && !cell.includes('\n') && isClosedLater(at + 1)) {
        return parseCsvText(file, true)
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
