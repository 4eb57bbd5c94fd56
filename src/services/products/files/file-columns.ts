import { headerWords } from '../column-names.ts'

/** A file's cells under its headers. */
export interface Table {
  headers: string[]
  rows: string[][]
  /** Where a spreadsheet shows each of the rows. */
  rowNumbers?: number[]
  /** The columns that the merchant has chosen for the names of products and of their sizes. */
  nameHeader?: string
  sizeHeader?: string
}

/** The columns with these names, if the file has them all. */
export function columnsOf<Name extends string>(
  headers: readonly string[],
  ...names: Name[]
): Record<Name, number> | undefined {
  const columns = names.map((name) => [
    name,
    headers.findIndex((one) => headerWords(one) === headerWords(name)),
  ])
  if (columns.some(([, column]) => column === -1)) return undefined
  return Object.fromEntries(columns)
}

/** Adds a column at the end, in place of one with the same name. */
export function withColumn(
  { headers, rows, ...file }: Table,
  name: string,
  textOf: (cells: readonly string[]) => string,
): Table {
  return {
    ...file,
    headers: [...headers.filter((header) => header !== name), name],
    rows: rows.map((cells) => [
      ...headers.flatMap((header, column) => (header === name ? [] : (cells[column] ?? ''))),
      textOf(cells),
    ]),
  }
}

/** The texts in some columns, without the empty ones. */
export const textsIn = (cells: readonly string[], columns: readonly number[]) =>
  columns.flatMap((column) => cells[column]?.trim() || [])
