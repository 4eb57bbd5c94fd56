import { headerWords, isOptionHeader } from '@/services/products/column-names'
import { parseLooseNumber } from '../rows/loose-number'
import type { ImportFile } from './target-fields'

/** Adds a column with all options of a variant, "M / Red", where the file has one for each option. */
function joinOptions(file: ImportFile): ImportFile {
  const { headers, rows } = file
  const options = headers.flatMap((header, column) => {
    const isUsed = isOptionHeader(header) && rows.some((cells) => cells[column]?.trim())
    return isUsed && !header.includes(' / ') ? column : []
  })
  if (options.length < 2) return file
  const name = options.map((column) => headers[column]).join(' / ')
  const others = headers.filter((header) => header !== name)
  return {
    ...file,
    headers: [...others, name],
    rows: rows.map((cells) => [
      ...headers.flatMap((header, column) => (header === name ? [] : (cells[column] ?? ''))),
      options.flatMap((column) => cells[column]?.trim() || []).join(' / '),
    ]),
  }
}

/** The columns with these names, if the file has them all. */
function columnsOf<Name extends string>(
  headers: readonly string[],
  ...names: Name[]
): Record<Name, number> | undefined {
  const found = names.map((name) => [name, headers.findIndex((one) => headerWords(one) === ` ${name} `)])
  if (found.some(([, column]) => column === -1)) return undefined
  return Object.fromEntries(found)
}

/** Sizes name a parent that has no SKU by its id: "id:12". */
function nameParents(file: ImportFile): ImportFile {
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

/**
 * In some exports a product's own row has the price, and those of its sizes what they cost more. The sizes get their whole
 * price, and the product's row becomes the parent that they name.
 */
function addSurcharges(file: ImportFile): ImportFile {
  const at = columnsOf(file.headers, 'handle id', 'field type', 'sku', 'price', 'surcharge')
  if (!at) return file
  const cost = columnsOf(file.headers, 'cost')?.cost
  const isSize = (cells: string[]) => cells[at['field type']]?.trim().toLowerCase() === 'variant'
  const handleOf = (cells: string[]) => cells[at['handle id']]?.trim() ?? ''
  const withSizes = new Set(file.rows.filter(isSize).map(handleOf))
  const products = new Map<string, string[]>()
  return {
    ...file,
    rows: file.rows.map((read) => {
      const cells = file.headers.map((_, column) => read[column] ?? '')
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

/** Completes the rows of shop systems' exports whose meaning lies in several columns or rows. */
export const completeExport = (file: ImportFile): ImportFile => joinOptions(addSurcharges(nameParents(file)))
