/** What a spreadsheet would run as a formula. Protected texts match too, so that reading takes off just what writing put on. */
const RUNS = /^'*(?:[=+@\t\r]|-(?!$|\d*\.?\d+$))/

/** Escapes a text for a file that a spreadsheet opens. */
export function protectFromSpreadsheet(text: string): string {
  return RUNS.test(text) ? `'${text}` : text
}

/** The text that was meant by a cell of such a file. */
export function readProtectedText(cell: string): string {
  return cell.startsWith("'") && RUNS.test(cell) ? cell.slice(1) : cell
}
