/** How many of a table's first lines tell what it looks like. */
export const LINES_LOOKED_AT = 20

/** Some templates explain their columns in a line above the headers. */
const isComment = (row: readonly string[] = []) =>
  row.filter(Boolean).length > 1 && row.every((cell) => !cell || cell.startsWith('#'))

const countFilled = (row: readonly string[]) => row.filter((cell) => cell.trim()).length
const isNumber = (cell: string) => /^[\d.,\s]*\d$/.test(cell)

/**
 * Which of the rows, none of them blank, holds the headers. Reports have a title above them, a date and perhaps the
 * branch: few cells where the others fill many.
 */
export function headerRowOf(rows: readonly string[][]): number {
  const firstRows = rows.slice(0, LINES_LOOKED_AT)
  const counts = firstRows.map(countFilled)
  const usual = counts.toSorted((one, other) => one - other)[counts.length >> 1] ?? 0
  const at = counts.findIndex((count) => count > usual / 2)
  const isFound = at > 0 && !firstRows[at]?.some(isNumber)
  let first = isFound ? at : 0
  while (isComment(rows[first])) first++
  return first
}
