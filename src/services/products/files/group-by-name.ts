import { COLUMN_NAMES, headerWords } from '../column-names.ts'
import { columnsOf, type Table, textsIn } from './file-columns.ts'

/** The columns that tell the sizes of a product apart. */
export const attributeColumns = (headers: readonly string[]): number[] =>
  headers.flatMap((header, column) =>
    / (colou?r|size|farbe|große|couleur|taille|talla) /.test(headerWords(header)) ? column : [],
  )

const columnFor = (headers: readonly string[], field: keyof typeof COLUMN_NAMES) => {
  for (const name of COLUMN_NAMES[field]) {
    const column = columnsOf(headers, name)?.[name]
    if (column !== undefined) return column
  }
  return undefined
}

/** Fills what merged cells leave to the row above: the name, and of two columns as "Colour" and "Size" the one. */
function fillMerged(file: Table, nameColumn: number, attributes: readonly number[]) {
  let above: string[] = []
  return file.rows.map((row) => {
    const cells = file.headers.map((_, column) => row[column]?.trim() ?? '')
    const size = textsIn(cells, attributes)
    const name = cells[nameColumn] || (size.length > 0 && above[nameColumn]) || ''
    if (size.length > 0 && name === above[nameColumn]) {
      for (const column of attributes) cells[column] ||= above[column] ?? ''
    }
    above = cells.with(nameColumn, name)
    return above
  })
}

/**
 * A list kept by hand has no column for what belongs together: its sizes repeat the product's name, or leave it to the first
 * of them. Products of one name remain several where their sizes don't tell them apart, or their brands or categories do.
 */
export function groupByName(file: Table): Table {
  const { headers } = file
  const nameColumn = columnFor(headers, 'name')
  const attributes = attributeColumns(headers)
  if (nameColumn === undefined || !attributes.length || columnFor(headers, 'product_group') !== undefined)
    return file
  const filledRows = fillMerged(file, nameColumn, attributes)
  const groupOf = (cells: readonly string[]) => cells[nameColumn]?.toLowerCase() ?? ''
  const groups = new Map<string, string[][]>()
  for (const cells of filledRows) {
    const rows = groups.get(groupOf(cells))
    if (rows) rows.push(cells)
    else groups.set(groupOf(cells), [cells])
  }
  const sharedColumns = [columnFor(headers, 'brand'), columnFor(headers, 'category_id')]
  const isOneProduct = (rows: string[][]) => {
    const sizes = rows.map((cells) => textsIn(cells, attributes).join(' / ').toLowerCase())
    return (
      rows.length > 1 &&
      sizes.every(Boolean) &&
      new Set(sizes).size === sizes.length &&
      sharedColumns.every(
        (column = -1) => new Set(rows.flatMap((cells) => cells[column]?.toLowerCase() || [])).size < 2,
      )
    )
  }
  const products = new Set([...groups].flatMap(([group, rows]) => (group && isOneProduct(rows) ? group : [])))
  if (products.size === 0) return file
  return {
    ...file,
    headers: [...headers, 'Product Group'],
    rows: file.rows.map((row, index) => {
      const cells = filledRows[index] ?? row
      return products.has(groupOf(cells))
        ? [...cells, cells[nameColumn] ?? '']
        : [...headers.map((_, column) => row[column] ?? ''), '']
    }),
  }
}
