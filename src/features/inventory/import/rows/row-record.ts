import { isYes } from '@/foundation/files/spreadsheet-text'
import { pictureAddressesIn } from '@/services/media/picture-addresses'
import {
  asScanned,
  BARCODE_TYPES,
  type BarcodeType,
  isBookNumber,
  isRoundedCode,
} from '@/services/products/barcode-types'
import { isNoPieceCount, isPercentage, parseLooseNumber } from '@/services/products/files/loose-number'
import { withoutCode } from '@/services/products/files/without-code'
import { imeiIn } from '@/services/products/imei'
import { withoutNumberFormat } from '@/services/products/makers-code'
import type { Condition, TrackingMode } from '@/services/products/product-records'
import { readSalePeriod, salePeriodOf } from '@/services/products/sale-period'
import { nameWithSize } from '@/services/products/size-names'
import { categoriesIn, lastCategoryIn } from '@/services/taxonomy/category-path'
import { inPlainDigits } from '@/ui/plain-digits'
import type { CategoryFinder } from '../columns/category-names'
import type { ColumnMapping } from '../columns/column-mapping'
import { numbersOf } from '../columns/number-columns'
import { saleDatesOf } from '../columns/sale-dates'
import {
  customFieldName,
  type ImportFile,
  type ImportTarget,
  isCustomTarget,
  isNumberField,
  shownRowNumber,
} from '../columns/target-fields'

/** One row of a file as values. A field whose column is not mapped is absent. */
export interface ImportRowRecord {
  name?: string
  sku?: string
  /** The category's id; the cell's text where the store has no such category. */
  category_id?: string
  /** The cell's text: the run finds or creates the subcategory. */
  subcategory_id?: string
  price?: number
  cost_price?: number
  stock?: number
  /** What the file counts where the number of its unit barcodes is the stock. */
  listed_stock?: number
  threshold?: number
  description?: string
  brand?: string
  /** Empty where the cell holds no web address. */
  image?: string
  /** The cell's further addresses. */
  pictures?: string[]
  /** The product's main picture, where its sizes have their own. */
  product_image?: string
  barcode: string | null
  barcode_type: BarcodeType
  tracking_mode: TrackingMode
  scannedBarcodes?: string[]
  product_group?: string
  variant_name?: string
  seo_title?: string
  seo_description?: string
  seo_keywords?: string[]
  is_online_enabled?: boolean
  online_price?: number
  online_sale_price?: number
  /** When the sale price counts, as the file writes it. */
  sale_period?: string
  gtin?: string
  condition?: Condition | ''
  mpn?: string
  weight_grams?: number | null
  dimensions_cm?: string
  google_product_category?: string
  meta_product_category?: string
  tags?: string[]
  /** Custom field values, by field name. */
  custom: Record<string, string>
}

export interface ImportRow {
  /** Counted from 1, the first row below the headers. */
  number: number
  /** Where the merchant's spreadsheet shows it. */
  shownNumber: number
  record: ImportRowRecord
  /** The fields with non-empty cells, the only ones that an update may touch. */
  given: ReadonlySet<ImportTarget>
  /** The errors of cells that can't be parsed, as list entries. */
  unreadable: string[]
  /** Codes that a spreadsheet has saved without their last digits, as "4.00638E+12" or 4006380000000. */
  shortened: { barcode?: string; gtin?: string }
  /** The text for which a category of another name was found. */
  guessedFrom?: string
}

/** Corrected texts of one row, by field. */
export type RowFixes = ReadonlyMap<ImportTarget, string>

const CODES = new Set<ImportTarget>(['sku', 'barcode', 'gtin'])

const ZERO_WHEN_EMPTY = new Set<ImportTarget>(['price', 'cost_price', 'stock', 'threshold'])

/** The comma-separated values, deduplicated case-insensitively. */
function splitList(text: string): string[] {
  const parts = new Map<string, string>()
  for (const part of text.split(',').map((one) => one.trim())) {
    if (part && !parts.has(part.toLowerCase())) parts.set(part.toLowerCase(), part)
  }
  return [...parts.values()]
}

/** How good second-hand goods are still. */
const GRADE = /^(?!(brand )?new\b).*\b(like new|as new|excellent|good|fair|acceptable|worn)\b/i

function readCondition(text: string): Condition | '' {
  if (!text) return ''
  if (/refurb|renew|recondition/i.test(text)) return 'refurbished'
  return /(?<!un)used|second|pre-?owned|open ?box|(?<!un)gebraucht|wie neu|neuwertig|occasion|comme neuf|usad[oa]|como nuev|usat[oa]|come nuov|tweedehands/i.test(
    text,
  ) || GRADE.test(text)
    ? 'used'
    : 'new'
}

/** A condition that nobody has called new, and that is taken for it all the same. */
export const isTakenForNew = (text: string) =>
  readCondition(text) === 'new' &&
  !/\b(ne[uw]|nieuw|n[ou][eo]?v[oa])|unused|unworn|unopened|sealed|ovp/i.test(text)

const UNIT = /(?<!\p{L})(?:(kg|kilo)|(lb|pound)|(oz|ounce))/iu

/** The unit stands with the number or in the header; without one, it is grams. */
function gramsIn(number: number, cell: string, header: string): number | null {
  const [, kilograms, pounds, ounces] = UNIT.exec(cell) ?? UNIT.exec(header) ?? []
  const grams = (kilograms && 1000) || (pounds && 453.592) || (ounces && 28.3495) || 1
  return Number.isNaN(number) ? null : Math.round(number * grams)
}

interface Code {
  code: string | null
  /** A barcode that a spreadsheet saved in scientific notation, losing its last digits. */
  shortened?: boolean
}

/** Strips the apostrophe with which spreadsheets mark digits as text. */
const withoutApostrophe = (text: string) => text.replace(/^'\s*/, '')

/** The comma in "4,01234E+12", as many a spreadsheet writes long codes. */
const DECIMAL_COMMA = /(?<=^\d),(?=\d+e\+\d+$)/i

function readCode(typedCell: string): Code {
  const cell = inPlainDigits(typedCell)
  const imei = imeiIn(cell)
  if (imei) return { code: imei }
  const text = withoutApostrophe(cell).replace(DECIMAL_COMMA, '.')
  const scientific = /^\d+(?:\.(\d*))?e([+-]\d+)$/i.exec(text)
  if (scientific) {
    const value = Math.floor(Number(text))
    const [, decimals = '', exponent] = scientific
    if (!Number.isSafeInteger(value)) return { code: null, shortened: true }
    return value >= 1e11 && decimals.length < Number(exponent)
      ? { code: null, shortened: true }
      : { code: String(value) }
  }
  if (/^\d+\.\d*$/.test(text)) return { code: text.slice(0, text.indexOf('.')) }
  // "None" or "n/a" is not a barcode.
  return { code: /\d/.test(text) ? asScanned(text) : null }
}

const SHORTENED = 'is in scientific notation and has lost its last digits'

/** Different goods may have the same code by then. */
export const hasLostDigits = (cell: string) =>
  readCode(cell).shortened === true || isRoundedCode(withoutApostrophe(cell))

export const lostDigits = (code: string) =>
  `${code} ${isRoundedCode(withoutApostrophe(code)) ? 'has lost its last digits in a spreadsheet' : SHORTENED}`

/** Codes of single pieces, whose number is the stock. */
export const asUnits = (scannedBarcodes: string[]) =>
  ({ barcode: null, tracking_mode: 'barcode', scannedBarcodes, stock: 0 }) satisfies Partial<ImportRowRecord>

/** A single barcode is shared by all units; several are individual unit barcodes. */
function readBarcodes(text: string): Partial<ImportRowRecord> & { unreadable: string[] } {
  if (!text.includes(',') || DECIMAL_COMMA.test(text)) return { barcode: readCode(text).code, unreadable: [] }
  const codes: string[] = []
  const unreadable: string[] = []
  for (const part of text.split(',').map((one) => one.trim())) {
    if (!part) continue
    const { code, shortened } = readCode(part)
    if (code) codes.push(code)
    else unreadable.push(`barcode (${part} ${shortened ? SHORTENED : 'is no code'})`)
  }
  if (codes.length === 0) return { barcode: null, unreadable }
  return { ...asUnits(codes), unreadable }
}

const barcodeType = (text: string) => BARCODE_TYPES.find(({ value }) => value === text.toUpperCase())?.value

/** A row while its cells are read. */
interface RowDraft {
  record: ImportRowRecord
  givenTargets: Set<ImportTarget>
  unreadable: string[]
  shortened: ImportRow['shortened']
  guessedFrom?: string
  /** What the file calls a category that there isn't. */
  unfiled?: string
}

interface Cell {
  text: string
  number: number
  isNumber: boolean
  /** The text is a correction. */
  isFixed: boolean
  header: string
}

function readCell(
  row: RowDraft,
  target: ImportTarget,
  { text, number, isNumber, isFixed, header }: Cell,
  file: ImportFile,
  categories: CategoryFinder,
): void {
  const { record, givenTargets, unreadable } = row
  if (isCustomTarget(target)) {
    if (text) record.custom[customFieldName(target)] = isNumber ? String(number) : text
  } else if (target === 'weight_grams') {
    const grams = text ? gramsIn(number, text, isFixed ? '' : header) : undefined
    // Without a unit, "0.4" is most likely of kilograms.
    if (grams === 0 && number > 0) givenTargets.delete(target)
    else if (text) record.weight_grams = grams
  } else if (isNumberField(target)) {
    if (text || ZERO_WHEN_EMPTY.has(target)) record[target] = number
  } else if (target === 'is_online_enabled') {
    record.is_online_enabled = !text || isYes(text)
  } else if (target === 'seo_keywords' || target === 'tags') {
    record[target] = splitList(text)
  } else if (target === 'condition') {
    record.condition = readCondition(text)
  } else if (target === 'category_id') {
    const category = isFixed ? categories.named(text) : categories.find(text)
    record.category_id = category?.id ?? text
    if (category && !categories.named(text)) row.guessedFrom = text
    if (!category && file.category) {
      record.category_id = file.category
      givenTargets.delete(target)
      row.unfiled = text
    }
  } else if (target === 'image') {
    const [first = '', ...otherPictures] = pictureAddressesIn(text)
    record.image = first
    if (otherPictures.length > 0) record.pictures = otherPictures
  } else if (target === 'description') {
    record.description = withoutCode(text)
  } else if (target === 'variant_name') {
    // So is the only variant of a product called in some exports.
    record.variant_name = text === 'Default Title' ? 'Default' : text
  } else if (target === 'barcode_type') {
    const type = barcodeType(text)
    if (type) record.barcode_type = type
    else givenTargets.delete(target)
  } else if (target === 'sku') {
    if (readCode(text).shortened) unreadable.push(`SKU (${text} ${SHORTENED})`)
    record.sku = text
  } else if (target === 'gtin' || target === 'barcode') {
    if (readCode(text).shortened || (!isFixed && isRoundedCode(withoutApostrophe(text)))) {
      row.shortened[target] = text
      givenTargets.delete(target)
    } else if (target === 'gtin') record.gtin = withoutApostrophe(text)
  } else {
    record[target] = text
  }
}

/** A book's own number tells more than the section that it stands in, such as "Travel" or "Music". */
function fileAsBook({ record, givenTargets, guessedFrom }: RowDraft, categories: CategoryFinder): void {
  const isBook = [record.barcode, record.gtin, record.sku].some((code) => isBookNumber(code ?? ''))
  const books = isBook && categories.named('Books')
  if (!books || !guessedFrom || categoriesIn(guessedFrom).some(categories.named)) return
  record.category_id = books.id
  record.subcategory_id ||= lastCategoryIn(guessedFrom)
  givenTargets.delete('category_id')
}

/** Old tills sold on when nothing was left. */
export const STOCK_BELOW_ZERO = 'stock quantity (below 0)'

/** Parses the rows of a file with its current mapping. */
export function rowReader(file: ImportFile, mappings: readonly ColumnMapping[], categories: CategoryFinder) {
  const columns = mappings
    .filter(({ sourceField }) => sourceField)
    .map((mapping) => ({ ...mapping, column: file.headers.indexOf(mapping.sourceField) }))
  const columnOf = new Map(columns.map(({ targetField, column }) => [targetField, column]))

  const { decimalMark } = numbersOf(file, mappings)
  const saleDates = saleDatesOf(file)

  const nameColumn = columnOf.get('name') ?? -1
  const hasNoCodes = nameColumn >= 0 && columnOf.get('sku') === nameColumn
  const plainName = (name = '') => name.trim().toLowerCase()
  const seenNames = new Set<string>()
  const sharedNames = new Set(
    (hasNoCodes ? file.rows : [])
      .map((cells) => plainName(cells[nameColumn]))
      .filter((name) => seenNames.has(name) || !seenNames.add(name)),
  )

  /** Includes fields without a column, which a correction can fill. */
  function targetsOf(fixes: RowFixes | undefined) {
    if (!fixes) return columns
    const newMappings = mappings.filter(
      ({ targetField }) => fixes.has(targetField) && !columnOf.has(targetField),
    )
    return [...columns, ...newMappings.map((mapping) => ({ ...mapping, column: -1 }))]
  }

  return function buildRowRecord(number: number, fixes?: RowFixes): ImportRow {
    const cells = file.rows[number - 1] ?? []
    const record: ImportRowRecord = {
      barcode: null,
      barcode_type: 'CODE128',
      tracking_mode: 'quantity',
      custom: {},
    }
    const givenTargets = new Set<ImportTarget>()
    const unreadable: string[] = []
    const row: RowDraft = { record, givenTargets, unreadable, shortened: {} }

    for (const { targetField: target, dataType, column, label, sourceField } of targetsOf(fixes)) {
      const isNumber = dataType === 'number'
      const fix = fixes?.get(target)?.trim()
      const isFixed = fix !== undefined && !(isNumber && fix && Number.isNaN(parseLooseNumber(fix)))
      const isCount = target === 'stock' || target === 'threshold'
      const cell = (cells[column] ?? '').trim()
      // It may be a spreadsheet's 0, or mean "not counted" in a list kept by hand.
      const written = isCount && cell === '-' ? '' : cell
      const text = isFixed ? fix : CODES.has(target) ? withoutNumberFormat(written) : written
      if (text) givenTargets.add(target)
      const isUnclear = isCount ? isNoPieceCount(text) : isNumberField(target) && isPercentage(text)
      const readNumber = () => (isUnclear ? Number.NaN : parseLooseNumber(text, isFixed ? '.' : decimalMark))
      const number = isNumber && text ? readNumber() : 0
      if (Number.isNaN(number) && target !== 'price' && target !== 'cost_price') {
        // An invalid weight is ignored instead of clearing the stored one.
        if (target === 'weight_grams') givenTargets.delete(target)
        else unreadable.push(`${label.toLowerCase()} (invalid number)`)
      }

      readCell(row, target, { text, number, isNumber, isFixed, header: sourceField }, file, categories)
    }

    // A list without codes has the names in their place. Where sizes share one, it doesn't tell them apart.
    if (sharedNames.has(plainName(record.name)) && !fixes?.has('sku'))
      record.sku = nameWithSize(record.name, record.variant_name)

    record.category_id ??= file.category
    // What the file calls its category is kept there.
    if (row.unfiled) record.subcategory_id ||= lastCategoryIn(row.unfiled)
    if (!givenTargets.has('stock')) record.stock = file.stock ?? record.stock

    const dates = record.online_sale_price ? saleDates.columns.map((one) => cells[one] ?? '') : []
    const salePeriod = dates.length === 1 ? dates[0]?.trim() : salePeriodOf(dates, saleDates.order)
    if (salePeriod) {
      record.sale_period = salePeriod
      if (!readSalePeriod(salePeriod, { zone: 'UTC', now: 0 }))
        unreadable.push(`dates of the sale price (${dates.filter(Boolean).join(' – ')})`)
    }

    const barcode =
      fixes?.get('barcode')?.trim() ??
      withoutNumberFormat((cells[columnOf.get('barcode') ?? -1] ?? '').trim())
    if (barcode && !row.shortened.barcode) {
      const { unreadable: codes, ...barcodes } = readBarcodes(barcode)
      if (barcodes.scannedBarcodes) record.listed_stock = record.stock
      Object.assign(record, barcodes)
      unreadable.push(...codes)
      if (!record.barcode && !record.scannedBarcodes) givenTargets.delete('barcode')
    }
    fileAsBook(row, categories)
    for (const target of ['stock', 'threshold'] as const) {
      const count = record[target] || 0
      const fault = count < 0 ? 'below 0' : !Number.isInteger(count) && 'not a whole number'
      if (fault)
        unreadable.push(`${target === 'stock' ? 'stock quantity' : 'low stock threshold'} (${fault})`)
    }
    // The answer counts for new products only, and these are known later.
    if (unreadable.includes(STOCK_BELOW_ZERO)) record.stock = file.stock ?? record.stock
    return {
      number,
      shownNumber: shownRowNumber(file, number),
      record,
      given: givenTargets,
      unreadable,
      shortened: row.shortened,
      guessedFrom: row.guessedFrom,
    }
  }
}

/** The unparsed text of each mapped field of a row. */
export function mappedTexts(
  cells: readonly string[],
  headers: readonly string[],
  mappings: readonly ColumnMapping[],
): Record<string, string> {
  return Object.fromEntries(
    mappings
      .filter(({ sourceField }) => sourceField)
      .map(({ targetField, sourceField }) => [
        targetField,
        (cells[headers.indexOf(sourceField)] ?? '').trim(),
      ]),
  )
}
