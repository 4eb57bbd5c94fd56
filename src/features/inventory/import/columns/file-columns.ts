import { headerWords } from '@/services/products/column-names'
import type { ImportFile } from './target-fields'

/** The columns with these names, if the file has them all. */
export function columnsOf<Name extends string>(
  headers: readonly string[],
  ...names: Name[]
): Record<Name, number> | undefined {
  const found = names.map((name) => [name, headers.findIndex((one) => headerWords(one) === ` ${name} `)])
  if (found.some(([, column]) => column === -1)) return undefined
  return Object.fromEntries(found)
}

/** Adds a column at the end, in place of one with the same name. */
export function withColumn(
  { headers, rows, ...file }: ImportFile,
  name: string,
  textOf: (cells: readonly string[]) => string,
): ImportFile {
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
