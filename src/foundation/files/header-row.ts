/** How many of a table's first lines tell what it looks like. */
export const LINES_LOOKED_AT = 20

/** Some templates explain their columns in a line above the headers. */
const isComment = (row: readonly string[] = []) =>
  row.filter(Boolean).length > 1 && row.every((cell) => !cell || cell.startsWith('#'))

const countFilled = (row: readonly string[]) => row.filter((cell) => cell.trim()).length
const isNumber = (cell: string) => /^[\d.,\s]*\d$/.test(cell)

/**
 * Which of the rows, none of them blank, holds the headers. Reports have a title above them, perhaps with a date and the
 * branch: fewer cells than the other rows, or one with a number.
 */
export function headerRowOf(rows: readonly string[][]): number {
  const firstRows = rows.slice(0, LINES_LOOKED_AT)
  const usual = firstRows.map(countFilled).toSorted((one, other) => one - other)[firstRows.length >> 1] ?? 0
  let first = firstRows.findIndex((row) => countFilled(row) > usual / 2 && !row.some(isNumber))
  if (first < 0) first = 0
  while (isComment(rows[first])) first++
  return first
}
