import { isFormulaError, isYes } from '../../../src/foundation/files/spreadsheet-text.ts'
import { CURRENCIES, currencyNamedIn } from '../../../src/foundation/money/currencies.ts'
import { decodeEntities } from '../../../src/foundation/text/html-entities.ts'
import type { OwnedField } from '../../../src/services/integrations/field-ownership.ts'
import { pictureAddressesIn } from '../../../src/services/media/picture-addresses.ts'
import { asScanned, isRoundedCode } from '../../../src/services/products/barcode-types.ts'
import {
  ATTRIBUTE_NAMES,
  COLUMN_NAMES,
  headerWords,
  isOptionHeader,
  isRowKind,
  SIZE_NAMES_IN_FILES,
} from '../../../src/services/products/column-names.ts'
import {
  isInThousands,
  isNoPieceCount,
  isPercentage,
} from '../../../src/services/products/files/loose-number.ts'
import { withoutCode } from '../../../src/services/products/files/without-code.ts'
import { withoutNumberFormat } from '../../../src/services/products/makers-code.ts'
import { rowsAtBasePrice } from '../../../src/services/products/online-price.ts'
import {
  type DateOrder,
  dateOrderOf,
  SALE_DATES,
  salePeriodOf,
} from '../../../src/services/products/sale-period.ts'
import { nameOfSizes } from '../../../src/services/products/size-names.ts'
import { asText, type Fields, isRecord } from '../json.ts'
import { MOST_COLUMNS, tooWide } from './parse-feed.ts'
import { pause } from './pause.ts'

export type Value = string | number | boolean | string[] | Record<string, string>
/** By field; custom fields are called `custom:NAME`. A field that the feed leaves blank is absent. */
export type Values = Record<string, Value | null | undefined>

/** One variant of a feed. */
export interface FeedItem {
  row: number
  sku: string
  product: Values
  variant: Values
  /** The feed only says whether there is any: `stock` is 1 or 0. */
  isAvailabilityOnly: boolean
  /** When the sale price counts, as the feed writes it. */
  salePeriod?: string
  /** The last row of a feed whose end may be missing: "19" may be all that came of 1990. */
  mayBeCut?: boolean
  /** The selling price, where only the feed's others have told how to read it. */
  doubtfulPrice?: DoubtfulPrice
}

export interface RowError {
  row: number
  sku?: string
  reason: string
}

export interface Feed {
  /** The items of each product. */
  products: FeedItem[][]
  errors: RowError[]
  hasSkus: boolean
  /** In whatever currency. */
  hasPrices: boolean
  /** Has a column for them, which may be blank. */
  hasSalePrices: boolean
}

export const CUT_ROW =
  'The feed stops in the middle of this row. If the row is whole, end it with a line break.'
const PRODUCTS_AT_ONCE = 1000

class Unreadable extends Error {}

function refuse(reason: string): never {
  throw new Unreadable(reason)
}

/** PostgreSQL takes neither NUL nor half a surrogate pair. */
const text = (value: unknown): string =>
  (typeof value === 'object' ? JSON.stringify(value) : String(value))
    .replace(/[\0\p{Surrogate}]/gu, '')
    .trim()
const first = (value: unknown): unknown => (Array.isArray(value) ? value[0] : value)
const line = (value: unknown) => text(first(value) ?? '').slice(0, 500)

/** Without the dot of "Ksh.900" and "Rs. 500", which is no decimal point. */
const amountLine = (value: unknown) => line(value).replace(/^([^\d.,]*\p{L})\.\s*(?=\d)/u, '$1 ')

/** Reads "19.90", "19,90", "1,299.00 USD" and "€1.299,00". */
function amount(feedValue: unknown, most = 1e12): number {
  const digits =
    /^[^\d.,(-]{0,6}(\d[\d., ]*|\.\d+)[^\d]{0,8}$/.exec(amountLine(feedValue))?.[1]?.replaceAll(' ', '') ??
    'none'
  const hasDecimalComma = /,(\d{1,2}|\d{4,})$|^0,|\..*,/.test(digits)
  const value = Number(
    hasDecimalComma ? digits.replaceAll('.', '').replace(',', '.') : digits.replaceAll(',', ''),
  )
  if (Number.isNaN(value) || isInThousands(line(feedValue)) || isPercentage(line(feedValue)))
    refuse('is not a number of 0 or more')
  return value < most ? value : refuse('is too large')
}
function count(value: unknown): number {
  if (isNoPieceCount(line(value))) refuse('is not a number of pieces')
  return /^(-\d*|\(\d+\))$/.test(line(value)) ? 0 : Math.round(amount(value, 1e9))
}

const GRAMS: Record<string, number> = { kg: 1000, lb: 453.592, oz: 28.3495 }
function grams(value: unknown): number | undefined {
  const unit = /kg|lb|oz/.exec(line(value).toLowerCase())?.[0] ?? ''
  const weight = amount(value, 1e9) * (GRAMS[unit] ?? 1)
  // Without a unit, "0.4" is most likely of kilograms.
  return weight > 0 && weight < 0.5 ? undefined : count(Math.round(weight))
}

const isTrue = (value: unknown) =>
  isYes(line(value)) || /^(active|in[ _]?stock|available)$/i.test(line(value))

/** XML wraps a list in an element: `<tags><tag>…`. */
function listOf(value: unknown): unknown[] {
  const [onlyValue, ...otherValues] = isRecord(value) ? Object.values(value) : []
  return [onlyValue !== undefined && !otherValues.length ? onlyValue : value].flat()
}
const words = (value: unknown) =>
  listOf(value)
    .flatMap((one) => text(one).split(','))
    .map(line)
    .filter(Boolean)

function picture(value: unknown): string | undefined {
  const [one] = listOf(value)
  return pictureAddressesIn(text((isRecord(one) ? (one.src ?? one.url) : one) ?? ''))[0]
}

const oneOf =
  (...allowedValues: string[]) =>
  (value: unknown) =>
    allowedValues.find((one) => one.toLowerCase() === line(value).toLowerCase()) ??
    refuse(`must be one of ${allowedValues.join(', ')}`)

/** Some catalogues tell how much: "used_like_new". */
const condition = (value: unknown) =>
  /^used/i.test(line(value)) ? 'used' : oneOf('new', 'refurbished')(value)

/** Without the apostrophe by which spreadsheets take digits for text. */
const code = (value: unknown) => line(value).replace(/^'\s*(?=\d)/, '')

/** A spreadsheet saves a long code as "4.00638E+12", without its last digits. */
function barcode(value: unknown): string | undefined {
  const digits = withoutNumberFormat(code(value))
  return /^\d([.,]\d+)?E\+1\d$/.test(digits) || isRoundedCode(digits) ? undefined : asScanned(digits)
}

const prose = (value: unknown) =>
  decodeEntities(
    withoutCode(text(value))
      .replace(/<br\s*\/?>|<\/(p|div|li|h\d)>/gi, '\n')
      .replace(/<\/?[a-z][^<>]*>/gi, ''),
  ).trim()

const category = (value: unknown) => (isRowKind(line(value)) ? undefined : line(value))

type Reader = [read: (value: unknown) => Value | undefined, ...otherNames: string[]]

/** "item" and "product" may hold a whole record. */
const title = (value: unknown) => (isRecord(value) ? undefined : line(value))

const PRODUCT_FIELDS = {
  name: [title, 'title', 'product_name'],
  description: [prose, 'body_html', 'summary'],
  category: [category, 'category_name', 'product_type'],
  subcategory: [line, 'subcategory_name', 'sub_category'],
  brand: [line, 'vendor', 'manufacturer'],
  image: [picture, 'image_url', 'image_link', 'images'],
  tags: [words],
  seo_title: [line],
  seo_description: [line],
  seo_keywords: [words],
  google_product_category: [line],
  meta_product_category: [line, 'fb_product_category'],
  is_online_enabled: [isTrue, 'published'],
  online_price: [amount],
  online_sale_price: [amount, 'sale_price'],
} satisfies Partial<Record<OwnedField, Reader>>

const VARIANT_FIELDS = {
  variant_name: [line, 'variant', 'variant_title'],
  price: [amount, 'selling_price', 'regular_price'],
  cost_price: [amount, 'cost', 'cost_of_goods_sold'],
  stock: [count, 'quantity', 'qty', 'inventory_quantity', 'stock_quantity'],
  threshold: [count, 'low_stock_threshold'],
  barcode: [barcode],
  barcode_type: [oneOf('CODE128', 'EAN13', 'EAN8', 'UPC_A', 'UPC_E', 'CODE39', 'CODE93', 'ITF', 'CODABAR')],
  gtin: [barcode, 'ean', 'upc'],
  mpn: [line],
  condition: [condition],
  weight_grams: [grams, 'grams', 'shipping_weight'],
  dimensions_cm: [line, 'dimensions'],
  variant_image: [picture],
} satisfies Partial<Record<OwnedField | 'variant_image', Reader>>

const SKU_NAMES = ['sku', 'variant_sku', 'id']
const GROUP_NAMES = ['parent', 'item_group_id', 'parent_sku', 'product_id', 'handle', 'handle_id']
const AVAILABILITY_NAMES = ['availability', 'available', 'in_stock']
const SALE_PERIOD = 'sale_price_effective_date'
const asColumn = (heading: string) => headerWords(heading).trim().replaceAll(' ', '_')
const SALE_DATE_COLUMNS = SALE_DATES.map((names) => names.map(asColumn))
const OWN_NAMES = new Set([
  ...Object.entries({ ...PRODUCT_FIELDS, ...VARIANT_FIELDS }).flatMap(([name, [, ...others]]) => [
    name,
    ...others,
  ]),
  ...SKU_NAMES,
  ...GROUP_NAMES,
  ...AVAILABILITY_NAMES,
  SALE_PERIOD,
  ...SALE_DATE_COLUMNS.flat(),
  'variants',
  'variant_attributes',
  // Added by ourselves where a source states it once for all prices.
  'feed_currency',
  // Where a spreadsheet shows the row.
  'feed_row',
  // Its server stopped amid the row.
  'feed_is_cut',
  // The row has all its cells, but no line break ends the last.
  'feed_may_be_cut',
])
const COLOR_NAMES = ATTRIBUTE_NAMES.Color.map(asColumn)
const SIZE_NAMES = ATTRIBUTE_NAMES.Size.map(asColumn)
const ATTRIBUTES = new Set([...COLOR_NAMES, ...SIZE_NAMES])
/** In a feed these are attributes, hold whole records, or fill custom fields. */
const NOT_SHARED = new Set([
  ...ATTRIBUTES,
  ...SIZE_NAMES_IN_FILES,
  ...['variation_name', 'isbn', 'option', 'group', 'class', 'section', 'srp', 'uvp', 'pvp'],
])

/** The names that the import knows a field by too, for feeds that use none of the above. */
const SHARED_NAMES = new Map(
  Object.entries(COLUMN_NAMES).map(([field, names]) => [
    field.replace(/^(sub)?category_id$/, '$1category'),
    names.map(asColumn).filter((name) => !OWN_NAMES.has(name) && !NOT_SHARED.has(name)),
  ]),
)
SKU_NAMES.push(...(SHARED_NAMES.get('sku') ?? []))
GROUP_NAMES.push(...(SHARED_NAMES.get('product_group') ?? []))
const KNOWN = new Set([...OWN_NAMES, ...[...SHARED_NAMES.values()].flat()])

type Columns = Map<string, unknown>

const PRICES = [
  ...['price', ...VARIANT_FIELDS.price.slice(1)],
  ...['cost_price', ...VARIANT_FIELDS.cost_price.slice(1)],
  ...['online_price', 'online_sale_price', ...PRODUCT_FIELDS.online_sale_price.slice(1)],
  ...['price', 'cost_price', 'online_price', 'online_sale_price'].flatMap(
    (field) => SHARED_NAMES.get(field) ?? [],
  ),
].map(String)
const SELLING_PRICES = ['price', ...VARIANT_FIELDS.price.slice(1), ...(SHARED_NAMES.get('price') ?? [])].map(
  String,
)
const COUNTS = [
  ...['stock', ...VARIANT_FIELDS.stock.slice(1), ...(SHARED_NAMES.get('stock') ?? [])],
  ...['threshold', ...VARIANT_FIELDS.threshold.slice(1), ...(SHARED_NAMES.get('threshold') ?? [])],
  ...AVAILABILITY_NAMES,
].map(String)
const SALE_PRICES = new Set<string>([
  'online_sale_price',
  ...PRODUCT_FIELDS.online_sale_price.slice(1).map(String),
  ...(SHARED_NAMES.get('online_sale_price') ?? []),
])
const NUMBERS = new Set([...PRICES, ...COUNTS])
const codeIn = (value: unknown) => currencyNamedIn(line(value))

interface Doubt {
  /** What stands before three digits, as in "1.250". */
  mark: '.' | ','
  means: 'thousands' | 'decimals' | 'unclear'
  /** Prices such as "4,50" say how counts are written, too. */
  hasDecimalComma?: boolean
}

/** What other prices say about the mark. */
const EVIDENCE = {
  // In India "1,00,000" is a hundred thousand.
  '.': { thousands: /\d,\d\d?(?![\d,])/, decimals: /\d\.(\d\d?(?!\d)|\d{4})/, fraction: /(?<!\d)0\.\d/ },
  ',': {
    thousands: /^[^,]*\d\.\d[^,]*$|,\d{3}\.\d/,
    decimals: /\d,(\d\d?(?!\d)|\d{4})|\.\d{3},\d/,
    fraction: /(?<!\d)0,\d/,
  },
}

/** Dinars and the like have thousandths, which programs write after a point. */
const hasThousandths = (currency: string | null) =>
  currency !== null &&
  Object.hasOwn(CURRENCIES, currency) &&
  new Intl.NumberFormat('en', { style: 'currency', currency }).resolvedOptions().maximumFractionDigits === 3

/**
 * How a feed writes prices that can be read in two ways. "1.250" is above a thousand beside "4,50", and beside "900" where
 * no price has decimals.
 */
async function doubtIn(
  records: unknown[],
  currency: string | null,
  isWrittenByHand: boolean,
): Promise<Doubt> {
  const mark = hasThousandths(currency) ? ',' : '.'
  const evidence = EVIDENCE[mark]
  // Programs write decimals after a point.
  const ofPrograms: Doubt = { mark, means: mark === '.' ? 'decimals' : 'thousands' }
  let hasFraction = false
  let hasWholePrice = false
  for (const [position, record] of records.entries()) {
    if (position % 1000 === 999) await pause()
    const cells = isRecord(record) ? record : {}
    const headings = Object.keys(cells)
    for (const heading of headings) {
      if (!SELLING_PRICES.includes(columnAmong(headings, heading))) continue
      if (typeof cells[heading] === 'number') return ofPrograms
      if (typeof cells[heading] !== 'string') continue
      const value = amountLine(cells[heading])
      if (evidence.thousands.test(value)) return { mark, means: 'thousands', hasDecimalComma: mark === '.' }
      if (evidence.decimals.test(value)) return { mark, means: 'decimals' }
      hasFraction ||= evidence.fraction.test(value)
      hasWholePrice ||= /^[^\d.,]*[1-9]\d*[^\d.,]*$/.test(value)
    }
  }
  if (hasFraction) return { mark, means: 'decimals' }
  if (hasWholePrice) return { mark, means: 'thousands' }
  return isWrittenByHand ? { mark, means: 'unclear' } : ofPrograms
}

const IN_TWO_WAYS = /^[^\d.,]*([1-9]\d{0,2})([.,])(\d{3})(?![\d.,])/

/** A price that can be read in two ways. */
interface DoubtfulPrice {
  reason: string
  readings: [whole: number, withDecimals: number]
}

function doubtfulPrice(price: string, mark: Doubt['mark']): DoubtfulPrice | undefined {
  const [, thousands, markUsed, rest] = IN_TWO_WAYS.exec(price) ?? []
  if (markUsed !== mark) return undefined
  const decimals = Number(`${thousands}.${rest}`)
  return {
    reason: `The price ${price} can be read in two ways. Write it as ${thousands}${rest}.00 or ${decimals.toFixed(2)}.`,
    readings: [Number(`${thousands}${rest}`), decimals],
  }
}

/** Writes the prices that can be read in two ways so that they can't, and returns the selling price if it was one. */
function settlePrices(columns: Columns, { mark, means }: Doubt): DoubtfulPrice | undefined {
  let sellingPrice: DoubtfulPrice | undefined
  for (const name of PRICES) {
    const value = columns.get(name)
    if (typeof value !== 'string') continue
    const price = amountLine(value)
    const doubtful = doubtfulPrice(price, mark)
    if (means === 'unclear') {
      if (doubtful) refuse(doubtful.reason)
      continue
    }
    if (SELLING_PRICES.includes(name)) sellingPrice ??= doubtful
    if (means === 'thousands' && mark === '.')
      columns.set(name, price.replace(/(?<=[1-9]\d{0,2}(\.\d{3})*)\.(?=\d{3}(?!\d))/g, ''))
    if (means === 'decimals' && mark === ',' && price.includes(','))
      columns.set(name, price.replaceAll('.', '').replace(',', '.'))
  }
  return sellingPrice
}

/** Beside decimal commas, a stock of "1.200" is one of 1200, and "5,000" one of 5. */
function settleCounts(columns: Columns, { hasDecimalComma }: Doubt) {
  for (const name of hasDecimalComma ? COUNTS : []) {
    const value = columns.get(name)
    if (typeof value === 'string' && /^[\d.]+(,\d+)?(?![\d.,])/.test(value.trim()))
      columns.set(name, value.replace(/(?<=\d)\.(?=\d{3}(?!\d))/g, '').replace(/(?<=\d),(?=\d)/, '.'))
  }
}

/** Takes out the prices that name another currency than the store's, and returns that currency. */
function dropForeignPrices(columns: Columns, currency: string | null): string | undefined {
  let foreign: string | undefined
  const general = codeIn(line(pick(columns, ['currency', 'feed_currency'])).toUpperCase())
  for (const name of currency ? PRICES : []) {
    const columnCurrency = columns.has(name) && (codeIn(columns.get(name)) ?? general)
    if (!columnCurrency || columnCurrency === currency) continue
    columns.delete(name)
    foreign = columnCurrency
  }
  return foreign
}

const NAMES_KEPT = 5000
const columnNames = new Map<string, string>()

/** "Cost Price", "costPrice" and "g:cost_price" are one column. */
function columnOf(heading: string): string {
  const cachedField = columnNames.get(heading)
  if (cachedField !== undefined) return cachedField
  const name = heading
    .replace(/^g:/, '')
    .replace(/([a-z])([A-Z])/g, '$1_$2')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
    .replace(/^\d/, 'field_$&')
    .slice(0, 64)
  // Some exports have a column for each branch: "Price [Main Street]".
  const names = [heading, name, asColumn(heading), asColumn(heading.replace(/ \[[^[\]]*\]$/, ''))]
  const isOption = isOptionHeader(heading) && !isOptionHeader(name.replaceAll('_', ' '))
  const column =
    names.find((one) => KNOWN.has(one) || ATTRIBUTES.has(one)) ?? (isOption ? asColumn(heading) : name)
  if (columnNames.size >= NAMES_KEPT) columnNames.clear()
  columnNames.set(heading, column)
  return column
}

function headingsOf(record: unknown): string[] {
  const headings = isRecord(record) ? Object.keys(record) : []
  if (headings.length > MOST_COLUMNS) throw tooWide()
  return headings
}

/** The "Sales price" is what everybody pays, unless there is a price beside it. */
function columnAmong(headings: string[], heading: string): string {
  const column = columnOf(heading)
  const isPrice =
    column === 'sale_price' &&
    /^sales/i.test(heading) &&
    !headings.some((one) => SELLING_PRICES.includes(columnOf(one)))
  return isPrice ? 'price' : column
}

/** A blank cell says nothing, except that there is no sale price. */
function columnsOf(record: Fields): Columns {
  const columns: Columns = new Map()
  const headings = headingsOf(record)
  for (const heading of headings) {
    const value = record[heading]
    const name = columnAmong(headings, heading)
    if (value === null || value === undefined || (typeof value === 'string' && !value.trim())) {
      if (value !== undefined && SALE_PRICES.has(name) && !columns.has('online_sale_price'))
        columns.set('online_sale_price', null)
      continue
    }
    // A missing number is reported, but as a name or brand shoppers would see the error.
    if (typeof value === 'string' && isFormulaError(value) && !NUMBERS.has(name)) continue
    const unit = /^weight_(kg|lb|oz)$/.exec(name)?.[1]
    if (unit) columns.set('weight', `${text(value)} ${unit}`)
    else if (name) columns.set(name, value)
  }
  return columns
}

const pick = (columns: Columns, names: string[]) => columns.get(names.find((name) => columns.has(name)) ?? '')

function valuesOf(columns: Columns, fields: Record<string, Reader>): Values {
  const values: Values = {}
  for (const [field, [readValue, ...otherNames]] of Object.entries(fields)) {
    const ownValue = columns.get(field) ?? pick(columns, otherNames)
    const feedValue = ownValue ?? pick(columns, SHARED_NAMES.get(field) ?? [])
    if (feedValue === undefined) {
      if (columns.get(field) === null) values[field] = null
      continue
    }
    try {
      const value = readValue(feedValue)
      if (value !== undefined && String(value) !== '') values[field] = value
    } catch (error) {
      // A column that only may be meant stops no row, but without its price a product would cost nothing.
      if (ownValue === undefined && field !== 'price' && error instanceof Unreadable) continue
      throw error instanceof Unreadable ? new Unreadable(`${field} ${error.message}.`) : error
    }
  }
  return values
}

/** Takes out a stock, cost or weight that can't be read, as it says nothing against the price beside it, and returns why. */
function dropUnreadable(columns: Columns): string[] {
  return (['stock', 'cost_price', 'weight_grams'] as const).flatMap((field) => {
    const reader = VARIANT_FIELDS[field]
    try {
      valuesOf(columns, { [field]: reader })
      return []
    } catch (error) {
      if (!(error instanceof Unreadable)) throw error
      for (const name of [field, ...reader.slice(1)]) columns.delete(String(name))
      return error.message
    }
  })
}

/** The first and last day of a sale price, where they have columns of their own. */
function saleDatesIn(columns: Columns): string[] {
  const dates = SALE_DATE_COLUMNS.map((names) => line(pick(columns, names)))
  return dates.some(Boolean) ? dates : []
}

/** `countsAvailable`: the feed calls its counts "in stock" or "available". */
function itemOf(columns: Columns, row: number, sku: string, countsAvailable: boolean): FeedItem {
  const product = valuesOf(columns, PRODUCT_FIELDS)
  const variant = valuesOf(columns, VARIANT_FIELDS)
  for (const [name, value] of columns) if (!KNOWN.has(name)) product[`custom:${name}`] = text(value)
  const options = columns.get('variant_attributes') ?? {
    Color: pick(columns, COLOR_NAMES),
    Size: pick(columns, SIZE_NAMES),
  }
  const attributes = Object.entries(isRecord(options) ? options : {}).filter(([, value]) => asText(value))
  if (attributes.length) {
    variant.variant_attributes = Object.fromEntries(
      attributes.map(([name, value]) => [line(name), line(value)]),
    )
    variant.variant_name ??= attributes.map(([, value]) => line(value)).join(' / ')
  }
  const availability = variant.stock === undefined ? pick(columns, AVAILABILITY_NAMES) : undefined
  const isCount = countsAvailable && /^\d[\d.,]*$/.test(line(availability))
  if (availability !== undefined) variant.stock = isCount ? count(availability) : Number(isTrue(availability))
  const salePeriod = line(columns.get(SALE_PERIOD))
  return {
    row,
    sku,
    product,
    variant,
    isAvailabilityOnly: availability !== undefined && !isCount,
    ...(salePeriod && { salePeriod }),
    ...(columns.has('feed_may_be_cut') && { mayBeCut: true }),
  }
}

const OPTION_NAME = /^(option|attribute)_?\d+_name$|^product_option_name\d+$/

const optionNamesIn = (columns: Columns): Columns =>
  new Map([...columns].filter(([column]) => OPTION_NAME.test(column)))

/** Joins columns such as "Option1 Name" and "Option1 Value"; the name may stand in a product's first row alone. */
function joinOptions(columns: Columns, names: Columns) {
  const options: Record<string, unknown> = {}
  for (const [column, value] of columns) {
    if (!isOptionHeader(column.replaceAll('_', ' '))) continue
    const name = column.replace(/value(_s)?$|description/, 'name')
    const label = line(names.get(name)) || `Option ${column.replace(/\D/g, '')}`
    if (line(value) !== 'Default Title') options[label] = value
    columns.delete(column)
  }
  for (const column of columns.keys()) if (OPTION_NAME.test(column)) columns.delete(column)
  if (Object.keys(options).length && !columns.has('variant_attributes'))
    columns.set('variant_attributes', options)
}

/** What the sizes have from their product's own row. */
const PARENT_FIELDS = (['name', 'description', 'category', 'brand', 'image', 'tags'] as const).flatMap(
  (field) => [field, ...PRODUCT_FIELDS[field].slice(1).map(String), ...(SHARED_NAMES.get(field) ?? [])],
)

/**
 * The columns of two different prices: the one that counts, and a "Selling price" beside it, which most likely is the price
 * that the first is taken for.
 */
export function pricesBeside(records: unknown[]): [taken: string, selling: string] | undefined {
  const headings = headingsOf(records[0])
  const [taken, selling] = ['price', 'selling_price'].map((name) =>
    headings.find((heading) => columnOf(heading) === name),
  )
  if (!taken || !selling) return undefined
  const differ = (record: unknown) =>
    isRecord(record) && line(record[taken]) !== '' && line(record[taken]) !== line(record[selling])
  return records.slice(0, PRODUCTS_AT_ONCE).some(differ) ? [taken, selling] : undefined
}

const hasPrice = (columns: Columns) => SELLING_PRICES.some((name) => columns.has(name))

/** The rows of a record: itself, or each of its `variants` on top of it. */
function* rowsOf(record: unknown, position: number): Generator<Columns> {
  const parent = columnsOf(isRecord(record) ? record : {})
  const variants = listOf(parent.get('variants') ?? []).filter(isRecord)
  if (!variants.length) return void (yield parent)
  for (const name of SKU_NAMES) parent.delete(name)
  for (const one of variants) {
    const variant = columnsOf(one)
    const name = pick(variant, ['variant_name', 'name', 'title'])
    if (name !== undefined) variant.set('variant_name', name)
    if (variant.has('image')) variant.set('variant_image', variant.get('image'))
    for (const field of ['name', 'title', 'image']) variant.delete(field)
    yield new Map([
      ...parent,
      ...variant,
      ['item_group_id', pick(parent, GROUP_NAMES) ?? `record ${position}`],
    ])
  }
}

/** Takes an online or sale price of a product for none where it is the normal one: the feed's, or else the store's. */
export function dropBasePrices(
  sizes: readonly FeedItem[],
  storedPriceOf: (item: FeedItem, field: 'price' | 'online_price') => unknown = () => undefined,
): void {
  const priceOf = (item: FeedItem) => item.variant.price ?? storedPriceOf(item, 'price')
  const onlinePriceOf = (item: FeedItem) =>
    item.product.online_price ||
    (item.variant.price ?? (storedPriceOf(item, 'online_price') || priceOf(item)))
  for (const [field, basePriceOf] of [
    ['online_price', priceOf],
    ['online_sale_price', onlinePriceOf],
  ] as const) {
    const baseItems = rowsAtBasePrice(
      sizes,
      ({ product }) => product[field],
      basePriceOf,
      () => 'one',
    )
    for (const { product } of baseItems) product[field] = null
  }
}

/**
 * A product has one online price and one sale price for all its sizes. One that the feed doesn't give to all of them is
 * left out, as the price of one size would sell the others at a loss. This is said once.
 */
export function dropPartialPrices(
  products: Iterable<FeedItem[]>,
  errors: RowError[],
  sizesOf = (items: FeedItem[]) => items.length,
): void {
  let isSaid = false
  const reason = 'Online or sale prices that are not those of all sizes of a product were left out.'
  for (const items of products)
    for (const field of ['online_price', 'online_sale_price']) {
      const [price, ...otherPrices] = new Set(
        items.map(({ product, salePeriod }) =>
          product[field] && salePeriod && field === 'online_sale_price'
            ? `${product[field]} ${salePeriod}`
            : product[field],
        ),
      )
      const isWhole = items.length >= sizesOf(items)
      if (!otherPrices.length && (isWhole || price === undefined || price === null)) continue
      for (const { product } of items) {
        if (otherPrices.length) product[field] = null
        else delete product[field]
      }
      const [first] = items
      if (first && !isSaid && !errors.some((error) => error.reason === reason))
        errors.push({ row: first.row, sku: first.sku, reason })
      isSaid = true
    }
}

/**
 * Reads a feed's records. A row that can't be read becomes an error and leaves the others alone. Prices in another
 * currency than the store's are left out, which is said once.
 */
export async function readRecords(
  records: unknown[],
  currency: string | null,
  isWrittenByHand = false,
): Promise<Feed> {
  const products = new Map<string | number, FeedItem[]>()
  const errors: RowError[] = []
  const skus = new Set<string>()
  const parentRows = new Map<string, Columns>()
  const namesOfOptions = new Map<string, Columns>()
  const headingsFor = (names: string[]) =>
    headingsOf(records[0]).filter((heading) => names.includes(columnOf(heading)))
  const [groupHeadings, availabilityHeadings] = [headingsFor(GROUP_NAMES), headingsFor(AVAILABILITY_NAMES)]
  const parents = new Set<string>()
  let countsAvailable = false
  for (const [position, record] of groupHeadings.length + availabilityHeadings.length
    ? records.entries()
    : []) {
    if (position % PRODUCTS_AT_ONCE === 0) await pause()
    if (!isRecord(record)) continue
    for (const heading of groupHeadings) parents.add(line(record[heading]))
    countsAvailable ||= availabilityHeadings.some((heading) => Number(record[heading]) > 1)
  }
  const doubt = await doubtIn(records, currency, isWrittenByHand)
  const saleDates = new Map<FeedItem, string[]>()
  const dateOrders = new Set<DateOrder>()
  let hasForeignPrices = false
  let hasPrices = false
  let hasSalePrices = false
  let hasSkus = false
  let count = 0
  for (const [position, record] of records.entries()) {
    for (const columns of rowsOf(record, position)) {
      if (++count % 100 === 0) await pause()
      const row = Number(columns.get('feed_row')) || count
      const sku = line(pick(columns, SKU_NAMES))
      const isPriced = hasPrice(columns)
      hasPrices ||= isPriced
      hasSalePrices ||= [...columns.keys()].some((name) => SALE_PRICES.has(name))
      hasSkus ||= sku !== ''
      // The row of a product whose sizes have rows of their own, and name it by its SKU or its id.
      const ownName = [sku, `id:${line(columns.get('id'))}`].find((name) => name && parents.has(name))
      if (ownName && !isPriced && !pick(columns, GROUP_NAMES)) {
        parentRows.set(ownName, columns)
        continue
      }
      const groupName = line(pick(columns, GROUP_NAMES))
      const parent = parentRows.get(groupName)
      for (const name of parent ? PARENT_FIELDS : [])
        if (parent?.has(name)) columns.set(name, parent.get(name))
      // A further picture of the product above.
      if (!sku && !isPriced && products.has(groupName)) continue
      const optionNames = namesOfOptions.get(groupName) ?? optionNamesIn(columns)
      if (groupName && optionNames.size) namesOfOptions.set(groupName, optionNames)
      joinOptions(columns, optionNames)
      try {
        if (columns.has('feed_is_cut')) refuse(CUT_ROW)
        if (!sku) refuse('The SKU is missing.')
        if (skus.has(sku)) refuse('This SKU is in the feed more than once.')
        const doubtful = settlePrices(columns, doubt)
        settleCounts(columns, doubt)
        const foreign = dropForeignPrices(columns, currency)
        const faults = isWrittenByHand ? dropUnreadable(columns) : []
        const item = {
          ...itemOf(columns, row, sku, countsAvailable),
          ...(doubtful && !foreign && { doubtfulPrice: doubtful }),
        }
        const dates = item.salePeriod ? [] : saleDatesIn(columns)
        if (dates.length > 0) {
          saleDates.set(item, dates)
          const { order } = dateOrderOf(dates)
          if (order) dateOrders.add(order)
        }
        const group = groupName || count
        if (!products.get(group)?.push(item)) products.set(group, [item])
        skus.add(sku)
        for (const fault of faults)
          errors.push({ row, sku, reason: `The ${fault} It was left out, and the rest of the row counts.` })
        if (!foreign || hasForeignPrices) continue
        hasForeignPrices = true
        const reason = `The prices are in ${foreign}, so they were left out: this store sells in ${currency}.`
        errors.push({ row, sku, reason })
      } catch (error) {
        if (!(error instanceof Unreadable)) throw error
        errors.push({ row, ...(sku && { sku }), reason: error.message })
      }
    }
  }
  const groups = [...products.values()]
  const [dateOrder, ...otherOrders] = dateOrders
  for (let at = 0; at < groups.length; at += PRODUCTS_AT_ONCE) {
    await pause()
    const groupsAtOnce = groups.slice(at, at + PRODUCTS_AT_ONCE)
    for (const item of groupsAtOnce.flat()) {
      const dates = saleDates.get(item)
      if (dates) item.salePeriod = salePeriodOf(dates, otherOrders.length > 0 ? undefined : dateOrder)
    }
    // A row alone may be one of several sizes, which the store knows.
    for (const sizes of groupsAtOnce) {
      if (sizes.length < 2) continue
      dropBasePrices(sizes)
      const name = nameOfSizes(
        sizes.map(({ product, variant }) => ({ name: line(product.name), size: line(variant.variant_name) })),
      )
      if (name) for (const { product } of sizes) product.name = name
    }
    dropPartialPrices(groupsAtOnce, errors)
  }
  return { products: groups, errors, hasSkus, hasPrices, hasSalePrices }
}
