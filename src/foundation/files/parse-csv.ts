import { readProtectedText } from '@/foundation/files/spreadsheet-text'

/** The header row and the data rows of a CSV text; rows without any text are left out. */
export function parseCsvText(text: string): { headers: string[]; rows: string[][] } {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let inQuotes = false
  let quoted = false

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
      } else if (cell.trim().includes('\n') && /[^\s,;]/.test(text[at + 1] ?? '')) break
      else inQuotes = false
    } else if (inQuotes) {
      cell += character
    } else if (character === '"' && !cell.trim()) {
      // Further on it is an inch mark, as in 15" monitor, and would swallow the rows up to the next one.
      inQuotes = true
      quoted = true
    } else if (character === ',') {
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
  const [headers = [], ...data] = rows
  return { headers, rows: data }
}

/** The text of a file. Spreadsheets also save CSV files in the old Windows encoding, where accents are no valid UTF-8. */
export async function readTextFile(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer()
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}
