import {
  ATTRIBUTE_NAMES,
  COLUMN_NAMES,
  headerWords,
  isOptionInFile,
  SIZE_NAMES_IN_FILES,
} from '../column-names.ts'
import { columnsOf, type Table, textsIn } from './file-columns.ts'

/** The column that is added for products of one name. */
export const NAME_GROUPS = 'Product Group'

/** "Parent SKU" and the like. */
const namesParent = (header: string) => / parent (?!category )/.test(headerWords(header))

const MERGED_ATTRIBUTES = Object.values(ATTRIBUTE_NAMES).flat().map(headerWords)
/** An empty one is not that of the row above: a syrup hasn't the strength of the tablets. */
const OWN_ATTRIBUTES = SIZE_NAMES_IN_FILES.map(headerWords)
/** A column that is called just that has the whole name of each size. */
export const VARIANT_NAMES = ['variant name', 'variation name', 'variant', 'option']

const columnsNamed = (headers: readonly string[], names: readonly string[]) =>
  headers.flatMap((header, column) =>
    names.some((name) => headerWords(header).includes(name)) ? column : [],
  )

/** The columns that tell the sizes of a product apart. */
export const attributeColumns = (file: Table, ownFields: ReadonlySet<string>): number[] =>
  file.headers.flatMap((header, column) => {
    const isNamed =
      columnsNamed([header], [...MERGED_ATTRIBUTES, ...OWN_ATTRIBUTES]).length > 0 ||
      VARIANT_NAMES.some((name) => headerWords(name) === headerWords(header))
    return isNamed && !isOwnField(file, column, ownFields) ? column : []
  })

const columnFor = (headers: readonly string[], field: keyof typeof COLUMN_NAMES) => {
  for (const name of COLUMN_NAMES[field]) {
    const column = columnsOf(headers, name)?.[name]
    if (column !== undefined) return column
  }
  return undefined
}

/** Clothes shops and pharmacies have their own words for it, and stock lists describe an item by it. */
const nameColumnOf = ({ headers, nameHeader }: Table): number | undefined => {
  const chosen = nameHeader ? headers.indexOf(nameHeader) : -1
  if (chosen >= 0) return chosen
  const column = headers.findIndex((header) =>
    / (style|model|drug|medicine) name $|^ (item|product|article) description $/.test(headerWords(header)),
  )
  return columnFor(headers, 'name') ?? (column < 0 ? undefined : column)
}

/** Without another name, clothes shops' goods go by their "Style". */
function styleColumnOf(headers: readonly string[], ownFields: ReadonlySet<string>): number | undefined {
  const column = headers.findIndex((header) => headerWords(header) === ' style ')
  return column < 0 || ownFields.has('style') ? undefined : column
}

/**
 * Whether a column is a field of the store's own, and no more than that. One called "Size" or "Colour" names the sizes of the
 * products all the same where these differ in it, as in a list from elsewhere.
 */
export function isOwnField(file: Table, column: number, ownFields: ReadonlySet<string>): boolean {
  const { headers, rows } = file
  const header = headers[column] ?? ''
  if (!ownFields.has(header.trim().toLowerCase())) return false
  if (columnsNamed([header], MERGED_ATTRIBUTES).length === 0) return true
  const nameColumn = nameColumnOf(file)
  // Without names, a list only changes goods that are there.
  if (nameColumn === undefined) return true
  const sizes = new Map<string, string>()
  return rows.every((cells) => {
    const [product, size = ''] = [cells[nameColumn]?.trim().toLowerCase(), cells[column]?.trim()]
    // Merged cells leave the name to the row above.
    if (!product) return !size
    const firstSize = sizes.get(product) ?? size
    sizes.set(product, firstSize)
    return size === firstSize
  })
}

/**
 * Fills what merged cells leave to the row above: the name, with it the price, and of two columns as "Colour" and "Size" the
 * one. A cost price missing beside a price is not known.
 */
function fillMerged(file: Table, nameColumn: number, attributes: readonly number[]) {
  // "Price (KES)"
  const headers = file.headers.map((header) => header.replace(/\([^()]*\)$/, ''))
  const [price, cost] = [columnFor(headers, 'price'), columnFor(headers, 'cost_price')]
  const mergedAttributes = columnsNamed(headers, MERGED_ATTRIBUTES)
  let above: string[] = []
  return file.rows.map((row) => {
    const cells = file.headers.map((_, column) => row[column]?.trim() ?? '')
    const size = textsIn(cells, attributes)
    if (!cells[nameColumn] && size.length > 0 && price !== undefined && !cells[price]) {
      for (const column of [price, cost ?? price]) cells[column] ||= above[column] ?? ''
    }
    const name = cells[nameColumn] || (size.length > 0 && above[nameColumn]) || ''
    if (size.length > 0 && name === above[nameColumn]) {
      for (const column of mergedAttributes) cells[column] ||= above[column] ?? ''
    }
    above = cells.with(nameColumn, name)
    return above
  })
}

/** Another brand's shoe in another size is another shoe. */
const SHARED_FIELDS = ['brand', 'category_id', 'subcategory_id', 'description'] as const

const distinctTexts = (rows: readonly string[][], columns: readonly number[]) =>
  new Set(rows.map((cells) => textsIn(cells, columns).join(' / ').toLowerCase()))

/**
 * A list kept by hand has no column for what belongs together: its sizes repeat the product's name, or leave it to the first
 * of them. Products of one name remain several if their sizes don't tell them apart, or if more than those differs.
 */
export function groupByName(file: Table, ownFields: ReadonlySet<string>): Table {
  const { headers } = file
  const nameColumn = nameColumnOf(file) ?? styleColumnOf(headers, ownFields)
  const chosen = file.sizeHeader ? headers.indexOf(file.sizeHeader) : -1
  const options = headers.flatMap((header, column) => (isOptionInFile(header) ? column : []))
  const attributes = [
    ...new Set([...attributeColumns(file, ownFields), ...options, ...(chosen < 0 ? [] : [chosen])]),
  ]
  const isGrouped = columnFor(headers, 'product_group') !== undefined || headers.some(namesParent)
  if (nameColumn === undefined || !attributes.length || isGrouped) return file
  const filledRows = fillMerged(file, nameColumn, attributes)
  const groupOf = (cells: readonly string[]) => cells[nameColumn]?.toLowerCase() ?? ''
  const sharedColumns = SHARED_FIELDS.flatMap((field) => columnFor(headers, field) ?? [])
  const rowsByName = new Map<string, string[][]>()
  for (const cells of filledRows) {
    const namesakes = rowsByName.get(groupOf(cells))
    if (namesakes) namesakes.push(cells)
    else rowsByName.set(groupOf(cells), [cells])
  }
  const isOneProduct = (rows: readonly string[][]) => {
    const sizes = distinctTexts(rows, attributes)
    const areShared = sharedColumns.every((column) => {
      const texts = distinctTexts(rows, [column])
      // Merged cells leave it to the first size.
      texts.delete('')
      return texts.size <= 1
    })
    return rows.length > 1 && sizes.size === rows.length && !sizes.has('') && areShared
  }
  const products = new Set(
    [...rowsByName].flatMap(([group, rows]) => (group && isOneProduct(rows) ? group : [])),
  )
  if (products.size === 0) return file
  return {
    ...file,
    headers: [...headers, NAME_GROUPS],
    rows: file.rows.map((row, index) => {
      const cells = filledRows[index] ?? row
      return products.has(groupOf(cells))
        ? [...cells, cells[nameColumn] ?? '']
        : [...headers.map((_, column) => row[column] ?? ''), '']
    }),
  }
}
