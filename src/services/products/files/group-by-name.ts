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

/**
 * A list kept by hand has no column for what belongs together: its sizes repeat the product's name, or leave it to the first
 * of them, as merged cells do. Products of one name whose sizes don't tell them apart remain several.
 */
export function groupByName(file: Table): Table {
  const { headers } = file
  const nameColumn = columnFor(headers, 'name')
  const attributes = attributeColumns(headers)
  if (nameColumn === undefined || !attributes.length || columnFor(headers, 'product_group') !== undefined)
    return file
  const sizes = new Map<string, string[]>()
  let name = ''
  const rows = file.rows.map((cells) => {
    const size = textsIn(cells, attributes).join(' / ').toLowerCase()
    name = cells[nameColumn]?.trim() || (size && name)
    const group = name.toLowerCase()
    const listedSizes = sizes.get(group)
    if (listedSizes) listedSizes.push(size)
    else sizes.set(group, [size])
    return { cells: headers.map((_, column) => cells[column] ?? ''), name, group }
  })
  const products = new Set(
    [...sizes].flatMap(([group, all]) =>
      group && all.length > 1 && all.every(Boolean) && new Set(all).size === all.length ? group : [],
    ),
  )
  if (products.size === 0) return file
  return {
    ...file,
    headers: [...headers, 'Product Group'],
    rows: rows.map(({ cells, name, group }) =>
      products.has(group) ? [...cells.with(nameColumn, name), name] : [...cells, ''],
    ),
  }
}
