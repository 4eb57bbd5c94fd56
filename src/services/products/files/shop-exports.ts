import { decodeEntities } from '../../../foundation/text/html-entities.ts'
import { COLUMN_NAMES, headerWords, isOptionInFile } from '../column-names.ts'
import { columnsOf, type Table, textsIn, withColumn } from './file-columns.ts'
import { attributeColumns, groupByName, VARIANT_NAMES } from './group-by-name.ts'
import { parseLooseNumber } from './loose-number.ts'

/** Adds a column with all options of a variant, "M / Red", where the file has one for each option. */
function joinOptions(file: Table): Table {
  const { headers, rows } = file
  const options = headers.flatMap((header, column) => {
    const isUsed = isOptionInFile(header) && rows.some((cells) => cells[column]?.trim())
    return isUsed && !header.includes(' / ') ? column : []
  })
  if (options.length < 2) return file
  const name = options.map((column) => headers[column]).join(' / ')
  return withColumn(file, name, (cells) => textsIn(cells, options).join(' / '))
}

/** Some files tell the sizes of a product apart by their colour and size. */
function nameByAttributes(file: Table, ownFields: ReadonlySet<string>): Table {
  const { headers } = file
  const isGrouped = columnsOf(headers, 'item group id') ?? columnsOf(headers, 'product group')
  const attributes = attributeColumns(file, ownFields)
  // A single column is the name as it is.
  const isComplete = attributes.length < (isGrouped ? 1 : 2)
  if (isComplete || VARIANT_NAMES.some((name) => columnsOf(headers, name))) return file
  return withColumn(file, 'Variant Name', (cells) => textsIn(cells, attributes).join(' / '))
}

/** The column that the merchant chose for the sizes may leave them alike: that of a cable's diameter does, without the colour. */
function joinToChosen(file: Table, ownFields: ReadonlySet<string>): Table {
  const { headers, rows, sizeHeader = '' } = file
  const chosen = headers.indexOf(sizeHeader)
  const group = columnsOf(headers, 'product group')?.['product group'] ?? -1
  const others = attributeColumns(file, ownFields).filter(
    (column) => column !== chosen && !VARIANT_NAMES.includes(headers[column]?.toLowerCase() ?? ''),
  )
  if (chosen < 0 || others.length === 0) return file
  const sizeCount = (...columns: number[]) =>
    new Set(rows.map((cells) => [group, ...columns].map((column) => cells[column]?.trim()).join('\n'))).size
  if (sizeCount(chosen) === sizeCount(chosen, ...others)) return file
  const joined = [chosen, ...others]
  const name = joined.map((column) => headers[column]).join(' / ')
  return withColumn(file, name, (cells) => textsIn(cells, joined).join(' / '))
}

/** Sizes name a parent that has no SKU by its id: "id:12". */
function nameParents(file: Table): Table {
  const at = columnsOf(file.headers, 'id', 'sku', 'parent')
  if (!at) return file
  const parents = new Set(file.rows.map((cells) => cells[at.parent]?.trim()))
  return {
    ...file,
    rows: file.rows.map((cells) => {
      const name = `id:${cells[at.id]?.trim()}`
      return cells[at.sku]?.trim() || !parents.has(name) ? cells : cells.with(at.sku, name)
    }),
  }
}

/** Goods without SKUs can go by their ids. Then their parents go by what the sizes call them there too. */
function nameParentIds(file: Table): Table {
  const at = columnsOf(file.headers, 'id', 'type', 'sku', 'parent')
  if (!at) return file
  return {
    ...file,
    rows: file.rows.map((cells) => {
      const name = cells[at.sku]?.trim()
      const isParent = /^variable\b/i.test(cells[at.type]?.trim() ?? '')
      return name && isParent ? cells.with(at.id, name) : cells
    }),
  }
}

/** A product's row lists its sizes, "sku=T-S,size=S|sku=T-M,size=M", whose own rows don't name it. */
function nameConfigurations(file: Table): Table {
  const { headers, rows } = file
  const at = columnsOf(headers, 'sku', 'name', 'price', 'configurable variation')
  if (!at || columnsOf(headers, 'product group')) return file
  const skuOf = (cells: readonly string[]) => cells[at.sku]?.trim() ?? ''
  const present = new Set(rows.map(skuOf))
  const sizes = new Map<string, { product: readonly string[]; name: string }>()
  const products = new Set<string>()
  for (const product of rows) {
    for (const variantText of product[at['configurable variation']]?.split('|') ?? []) {
      const [[, sku = ''] = [], ...options] = variantText
        .split(/,(?=[^,=]+=)/)
        .map((pair) => pair.split('=').map((text) => text.trim()))
      if (!present.has(sku) || !skuOf(product)) continue
      sizes.set(sku, { product, name: options.map(([, value]) => value).join(' / ') })
      products.add(skuOf(product))
    }
  }
  if (products.size === 0) return file
  return {
    headers: [...headers, 'Product Group', 'Variant Name'],
    rows: rows.map((readRow) => {
      const cells = headers.map((_, column) => readRow[column] ?? '')
      const size = sizes.get(skuOf(cells))
      if (size) return [...cells.with(at.name, size.product[at.name] ?? ''), skuOf(size.product), size.name]
      // Only its sizes are sold.
      return [...(products.has(skuOf(cells)) ? cells.with(at.price, '') : cells), '', '']
    }),
  }
}

/**
 * In some exports a product's own row has the price, and those of its sizes what they cost more. The sizes get their whole
 * price, and the product's row becomes the parent that they name.
 */
function addSurcharges(file: Table): Table {
  const at = columnsOf(file.headers, 'handle id', 'field type', 'sku', 'price', 'surcharge')
  if (!at) return file
  const cost = columnsOf(file.headers, 'cost')?.cost
  const isSize = (cells: string[]) => cells[at['field type']]?.trim().toLowerCase() === 'variant'
  const handleOf = (cells: string[]) => cells[at['handle id']]?.trim() ?? ''
  const withSizes = new Set(file.rows.filter(isSize).map(handleOf))
  const products = new Map<string, string[]>()
  return {
    ...file,
    rows: file.rows.map((readRow) => {
      const cells = file.headers.map((_, column) => readRow[column] ?? '')
      const handle = handleOf(cells)
      if (!isSize(cells)) {
        if (!withSizes.has(handle)) return cells
        products.set(handle, cells)
        return cells.with(at['handle id'], '').with(at.sku, handle).with(at.price, '')
      }
      const product = products.get(handle)
      if (!product) return cells
      const price = parseLooseNumber(product[at.price]) + (parseLooseNumber(cells[at.surcharge]) || 0)
      if (!cells[at.price]?.trim() && price) cells[at.price] = String(Number(price.toFixed(2)))
      if (cost !== undefined) cells[cost] ||= product[cost] ?? ''
      return cells
    }),
  }
}

/** Several columns have one picture each. */
function joinPictures(file: Table): Table {
  const columns = file.headers.flatMap((header, column) =>
    /^ image \d+ $/.test(headerWords(header)) ? column : [],
  )
  if (columns.length < 2 || columnsOf(file.headers, 'image')) return file
  return withColumn(file, 'Images', (cells) => textsIn(cells, columns).join(', '))
}

/**
 * A product's pictures stand in its rows one below the other, whatever size a row is about. They go to the product's first
 * row, and the sizes keep those of their own.
 */
function gatherPictures(file: Table): Table {
  const at = columnsOf(file.headers, 'handle', 'image src', 'image position', 'variant price')
  if (!at) return file
  const source = at['image src']
  const imageColumn = columnsOf(file.headers, 'variant image')?.['variant image'] ?? -1
  const firsts = new Map<string, string[]>()
  return {
    ...file,
    rows: file.rows.map((readRow) => {
      const cells = file.headers.map((_, column) => readRow[column] ?? '')
      const handle = cells[at.handle] ?? ''
      const first = firsts.get(handle)
      if (!first) firsts.set(handle, cells)
      else if (cells[at['variant price']]?.trim() && (cells[at['image position']] || !cells[source])) {
        first[source] = [first[source], cells[source]].filter(Boolean).join(', ')
        cells[source] = cells[imageColumn] ?? ''
        // Not to be moved again when the row comes back in an error report.
        cells[at['image position']] = ''
      }
      return cells
    }),
  }
}

/** One shop system writes the line breaks of its texts as "\n", and those two characters as "\\n". */
function restoreLineBreaks(file: Table): Table {
  const at = columnsOf(file.headers, 'description', 'type', 'sku', 'regular price')
  if (!at) return file
  const texts = [at.description, columnsOf(file.headers, 'short description')?.['short description']]
  return {
    ...file,
    rows: file.rows.map((cells) =>
      cells.map((text, column) =>
        texts.includes(column)
          ? text.replace(/(\\?)\\n/g, (_, backslash) => (backslash ? '\\n' : '\n'))
          : text,
      ),
    ),
  }
}

/** The same system writes "&amp;" in names and categories, and not only in its texts, which are HTML. */
function decodeNames(file: Table): Table {
  const at = columnsOf(file.headers, 'name', 'type', 'sku', 'regular price')
  if (!at) return file
  const kept = new Set([
    at.sku,
    ...['description', 'short description', 'parent'].map((name) => columnsOf(file.headers, name)?.[name]),
  ])
  return {
    ...file,
    rows: file.rows.map((cells) =>
      cells.map((text, column) => (kept.has(column) ? text : decodeEntities(text))),
    ),
  }
}

/** A product can be published by its channels, and be a draft or archived all the same: no shopper sees it. */
function hideUnfinished(file: Table): Table {
  const at = columnsOf(file.headers, 'handle', 'published', 'status')
  if (!at) return file
  return {
    ...file,
    rows: file.rows.map((cells) =>
      /^(draft|archived|unlisted)$/i.test(cells[at.status]?.trim() ?? '')
        ? cells.with(at.published, 'false')
        : cells,
    ),
  }
}

const STOCK_NAMES = new Set(COLUMN_NAMES.stock.map(headerWords))
const IS_OUT = /^(0|no|false|out[ _]?of[ _]?stock|discontinued|sold out)$/i
const IS_IN = /^in[ _]?stock$/i

/** Some goods are only said to be there or not. What is out of stock is 0; of the rest the file has no count. */
function countAvailable(file: Table): Table {
  const availability = file.headers.findIndex(
    (header, column) =>
      /^ (availability|(is )?in stock) $/.test(headerWords(header)) &&
      // Others write their counts there.
      !file.rows.some((cells) => parseLooseNumber(cells[column]) > 1),
  )
  const columns = file.headers.flatMap((header, column) =>
    STOCK_NAMES.has(headerWords(header)) && column !== availability ? column : [],
  )
  const count = (cells: readonly string[], column: number) => {
    const text = cells[column]?.trim() ?? ''
    if (text && !IS_IN.test(text)) return IS_OUT.test(text) ? '0' : text
    return IS_OUT.test(cells[availability]?.trim() ?? '') ? '0' : ''
  }
  if (columns.length === 0) {
    return availability < 0 ? file : withColumn(file, 'Stock', (cells) => count(cells, -1))
  }
  return {
    ...file,
    rows: file.rows.map((cells) =>
      file.headers.map((_, column) =>
        columns.includes(column) ? count(cells, column) : (cells[column] ?? ''),
      ),
    ),
  }
}

/** Five lists of 20 sizes would make three million rows. */
const MOST_LISTED_SIZES = 100_000

export class TooManySizes extends Error {
  override message = 'The file lists more than 100,000 sizes. Split it into several files.'
}

const combine = (lists: readonly string[][]): string[][] =>
  lists.reduce<string[][]>(
    (combinations, list) => combinations.flatMap((one) => list.map((text) => [...one, text])),
    [[]],
  )

/**
 * A row that lists its product's sizes, "S,M,L", becomes a row for each. They share the SKU, unless there is one for each,
 * and the count, which is that of all of them and says nothing of one.
 */
function splitListedSizes(file: Table): Table {
  const { headers } = file
  const at = columnsOf(headers, 'title', 'sku', 'quantity', 'variation 1 value')
  if (!at || columnsOf(headers, 'product group')) return file
  const values = headers.flatMap((header, column) =>
    /^ variation \d+ value $/.test(headerWords(header)) ? column : [],
  )
  const pictures = columnsOf(headers, 'image')?.image
  const listIn = (text = '') => text.split(',').flatMap((one) => one.trim() || [])
  let sizeCount = 0
  const rowsOfSizes = file.rows.map((cells) => {
    const lists = values.map((column) => listIn(cells[column])).filter((list) => list.length > 0)
    const rowSizes = lists.reduce((product, list) => product * list.length, 1)
    if (rowSizes > 1) sizeCount += rowSizes
    if (sizeCount > MOST_LISTED_SIZES) throw new TooManySizes()
    const sizes = combine(lists)
    const wholeRow = headers.map((_, column) => cells[column] ?? '')
    if (sizes.length < 2) return [[...wholeRow, '', sizes[0]?.join(' / ') ?? '']]
    const skus = listIn(cells[at.sku])
    const [sku = ''] = skus
    return sizes.map((size, index) => {
      const ownSku = skus.length === sizes.length ? skus[index] : sku && [sku, ...size].join('-')
      const row = wholeRow.with(at.sku, ownSku ?? '').with(at.quantity, '')
      if (index > 0 && pictures !== undefined) row[pictures] = ''
      return [...row, sku || wholeRow[at.title] || '', size.join(' / ')]
    })
  })
  return {
    headers: [...headers, 'Product Group', 'Variant Name'],
    rows: rowsOfSizes.flat(),
    rowNumbers: file.rowNumbers?.flatMap((number, at) => rowsOfSizes[at]?.map(() => number) ?? []),
  }
}

const apply = <File extends Table>(file: File, ...steps: ((file: Table) => Table)[]): File => ({
  ...file,
  ...steps.reduce<Table>((completedFile, step) => step(completedFile), file),
})

/** Completes the rows of shop systems' exports whose meaning lies in several columns or rows. */
export const completeRows = <File extends Table>(file: File): File =>
  apply(
    file,
    nameParents,
    nameConfigurations,
    addSurcharges,
    joinPictures,
    splitListedSizes,
    hideUnfinished,
    restoreLineBreaks,
  )

/**
 * The same for a file whose columns the merchant chooses, and of which each then has its whole meaning. `ownFields` are the
 * labels of the store's custom fields, in lower case.
 */
export const completeExport = <File extends Table>(
  file: File,
  ownFields: ReadonlySet<string> = new Set(),
): File =>
  apply(
    completeRows(file),
    nameParentIds,
    decodeNames,
    gatherPictures,
    countAvailable,
    (table) => groupByName(table, ownFields),
    (table) => nameByAttributes(table, ownFields),
    joinOptions,
    (table) => joinToChosen(table, ownFields),
  )
