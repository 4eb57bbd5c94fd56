// Spreadsheets run a cell that begins like this as a formula. Apostrophes before it count as part of it, so that a cell
// which had one of its own reads back with it.
const FORMULA = /^'*(?:[=+@\t\r]|-(?!\d*\.?\d+$))/

function csvCell(value: unknown): string {
  const text = value === null || value === undefined ? '' : String(value)
  const safe = FORMULA.test(text) ? `'${text}` : text
  return /[",\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe
}

/** Rows as a CSV text that is safe to open in a spreadsheet. `readCsvCell` gives what was written. */
export function toCsv(rows: readonly (readonly unknown[])[]): string {
  return rows.map((cells) => cells.map(csvCell).join(',')).join('\n')
}

/** A cell of a parsed file without the apostrophe that kept it from being run. */
export function readCsvCell(text: string): string {
  return text.startsWith("'") && FORMULA.test(text) ? text.slice(1) : text
}
