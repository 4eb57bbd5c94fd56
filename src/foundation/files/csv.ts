import { protectFromSpreadsheet } from '@/foundation/files/spreadsheet-text'

function csvCell(value: unknown, delimiter: string): string {
  const text = value === null || value === undefined ? '' : protectFromSpreadsheet(String(value))
  return /["\n\r]/.test(text) || text.includes(delimiter) ? `"${text.replaceAll('"', '""')}"` : text
}

/** Rows as a CSV text that is safe to open in a spreadsheet. `readProtectedText` gives what a cell was written from. */
export function toCsv(rows: readonly (readonly unknown[])[], delimiter = ','): string {
  return rows.map((cells) => cells.map((cell) => csvCell(cell, delimiter)).join(delimiter)).join('\n')
}
