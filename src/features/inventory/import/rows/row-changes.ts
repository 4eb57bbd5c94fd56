import type { Json } from '@/foundation/backend/database'
import { withoutDirections } from '@/foundation/files/parse-csv'
import { serverNow } from '@/foundation/runtime/server-clock'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { barcodeOfOldNumber } from '@/services/products/barcode-types'
import type { InventoryItem } from '@/services/products/product-records'
import { readSalePeriod, type SalePeriod } from '@/services/products/sale-period'
import { nameWithoutSize } from '@/services/products/size-names'
import { customFieldName, type ImportTarget, isCustomTarget, type NamedRow } from '../columns/target-fields'
import { valuesSeenIn, writtenValue } from './rewritten-text'
import type { ImportRowRecord } from './row-record'

/** Stored data of the rows' products that catalogue rows omit. */
export interface KnownDetails {
  /** By product. */
  descriptions: ReadonlyMap<string, string>
  customValues: ReadonlyMap<string, ReadonlyMap<string, Json>>
  /** Unit codes and images, by variant. */
  units: ReadonlyMap<string, ReadonlySet<string>>
  variantImages: ReadonlyMap<string, string>
  /** SKUs of what was deleted last. */
  deletedSkus: ReadonlySet<string>
  /** Sale prices with a first or last day, by product. */
  salePeriods: ReadonlyMap<string, SalePeriod>
  timeZone: string
  /** A description as it is stored. */
  clean: (html: string) => string
}

/** What a row says about its size, and not about the whole product. */
export const VARIANT_FIELDS = new Set<ImportTarget>([
  'sku',
  'price',
  'cost_price',
  'stock',
  'threshold',
  'image',
  'barcode',
  'barcode_type',
  'variant_name',
  'gtin',
  'condition',
  'mpn',
  'weight_grams',
  'dimensions_cm',
])

/** Nobody sees that a name has two blanks, or one that breaks no line. */
export const plain = (text: string | null | undefined) =>
  withoutDirections((text ?? '').normalize())
    .trim()
    .replace(/\s+/g, ' ')
    .toLowerCase()

/** A code as a spreadsheet leaves it, which takes it for a number. */
export const withoutZeros = (code: string) => code.replace(/^0+(?=\d+$)/, '')

/** Whether a spreadsheet writes the stored code like this when it takes it for a number: "4.00638E+12". */
function isShortFor(cell: string, stored: string): boolean {
  const number = cell.replace(',', '.')
  const decimals = /\.(\d*)/.exec(number)?.[1]?.length ?? 0
  return (
    /e\+/i.test(cell) &&
    /^\d+$/.test(stored) &&
    Number(Number(stored).toExponential(Math.min(decimals, 20))) === Number(number)
  )
}

/** What becomes of "4.00638E+12" once the file is opened and saved again: 4006380000000. */
function isRoundedFrom(cell: string, stored: string): boolean {
  const [, first = '', others = ''] = /^([1-9])(\d{0,5}?)0{6,}$/.exec(cell) ?? []
  return first !== '' && isShortFor(`${first}.${others}E+${cell.length - 1}`, stored)
}

/** Whether a cell stands for the stored code, as it is or as a spreadsheet has changed it. */
export function holdsCode(cell: string | null | undefined, stored: string | null | undefined): boolean {
  const [text, code] = [cell ?? '', (stored ?? '').trim()]
  return text === code || text === withoutZeros(code) || isShortFor(text, code) || isRoundedFrom(text, code)
}

/** Converts a cell to a custom field's stored format. Invalid text is passed on, for the backend to reject. */
export function readCustomValue(
  { field_type }: Pick<CustomFieldDefinition, 'field_type'>,
  text: string,
): Json {
  switch (field_type) {
    case 'boolean':
      if (/^(true|yes|y|1)$/i.test(text)) return 'true'
      return /^(false|no|n|0)$/i.test(text) ? 'false' : text
    case 'multiselect':
      return text
        .split(',')
        .map((one) => one.trim())
        .filter(Boolean)
    case 'json':
    case 'dimensions':
    case 'weight':
      try {
        const value: Json = JSON.parse(text)
        return value
      } catch {
        return text
      }
    default:
      return text
  }
}

const asList = (list: readonly string[] | null) => (list ?? []).map(plain).filter(Boolean).sort().join('|')

/** The row's unit barcodes that its variant doesn't have yet, in capitals or not. */
export function newUnits(record: ImportRowRecord, existingCodes: ReadonlySet<string> | undefined): string[] {
  const { barcode, scannedBarcodes } = record
  const knownCodes = new Set([...(existingCodes ?? [])].map(plain))
  if (scannedBarcodes) return scannedBarcodes.filter((code) => !knownCodes.has(plain(code)))
  return !barcode || [...(existingCodes ?? [])].some((code) => holdsCode(barcode, code)) ? [] : [barcode]
}

/** A list of sizes alone says "S" for "Red / S", and nothing about the colour. */
function isPartOf(name: string, storedName: string): boolean {
  const parts = name.split(' / ').map(plain)
  const storedParts = storedName.split(' / ').map(plain)
  return parts.length < storedParts.length && parts.every((part) => storedParts.includes(part))
}

/** Whether a row means this variant by its name. Lists and stores may keep "Polo - M" as a product, or as a size of "Polo". */
export function isNameOf({ name = '', variant_name: size }: NamedRow, item: InventoryItem): boolean {
  const [listedName, storedName] = item.has_variants
    ? [nameWithoutSize(name, item.variant_name), item.name]
    : [name, nameWithoutSize(item.name, size)]
  return plain(name) === plain(item.name) || plain(listedName) === plain(storedName)
}

/** The product's sale price, which may be still to come. */
export function storedSale(
  { product_id, online_sale_price }: Pick<InventoryItem, 'product_id' | 'online_sale_price'>,
  { salePeriods }: KnownDetails,
): SalePeriod {
  const period = salePeriods.get(product_id)
  // One that had begun may have been ended by hand.
  if (period && (period.from !== null || period.price === online_sale_price)) return period
  return { price: online_sale_price || 0, from: null, until: null }
}

/** The row's sale price. A file that names no dates says nothing about them. */
export function listedSale(
  { online_sale_price, sale_period }: ImportRowRecord,
  { timeZone }: KnownDetails,
): Partial<SalePeriod> & Pick<SalePeriod, 'price'> {
  const now = serverNow()
  const period = (sale_period && readSalePeriod(sale_period, { zone: timeZone, now })) || undefined
  const isOver = period?.until && period.until <= now
  return { price: isOver ? 0 : online_sale_price || 0, ...period }
}

/**
 * Whether a row's picture is for the whole product: that of a group's first row is, and in a list without groups that of the
 * default size, unless the size has one that differs from the product's.
 */
export function showsProduct(
  { record, leads }: { record: ImportRowRecord; leads: boolean },
  { variant_id, product_id, image, is_default }: InventoryItem,
  { variantImages }: KnownDetails,
): boolean {
  const ownImage = variantImages.get(variant_id)
  // The store's own exports name each size's picture.
  const isGrouped = Boolean(record.product_group) && record.product_group !== product_id
  const isFirst = leads && (isGrouped || is_default !== false)
  return isFirst && (Boolean(record.product_image) || !image || !ownImage || ownImage === image)
}

/** Diffs a row against the variant with its SKU. Empty cells are ignored. */
export function differs(
  { record, leads }: { record: ImportRowRecord; leads: boolean },
  existing: InventoryItem,
  target: ImportTarget,
  details: KnownDetails,
  customFields: ReadonlyMap<string, CustomFieldDefinition>,
): boolean {
  if (!leads && !VARIANT_FIELDS.has(target)) return false
  if (isCustomTarget(target)) {
    const name = customFieldName(target)
    const field = customFields.get(name)
    const text = record.custom[name] ?? ''
    const storedValue = details.customValues.get(existing.product_id)?.get(name)
    // A batch "0099" comes back as 99.
    if (field?.field_type === 'text' && typeof storedValue === 'string' && holdsCode(text, storedValue))
      return false
    return field !== undefined && JSON.stringify(readCustomValue(field, text)) !== JSON.stringify(storedValue)
  }
  switch (target) {
    case 'sku':
    case 'product_group':
      return false
    case 'name':
      // A different case is a correction.
      return (
        record.name !== existing.name.trim() &&
        (plain(record.name) === plain(existing.name) || !isNameOf(record, existing))
      )
    case 'stock':
      return (
        existing.tracking_mode !== 'barcode' &&
        record.tracking_mode !== 'barcode' &&
        record.stock !== existing.stock
      )
    case 'barcode':
      if (existing.tracking_mode !== 'barcode' && !record.scannedBarcodes) {
        return (
          !holdsCode(record.barcode, existing.barcode) &&
          barcodeOfOldNumber(record.barcode ?? '') !== existing.barcode
        )
      }
      return newUnits(record, details.units.get(existing.variant_id)).length > 0
    case 'gtin':
    case 'mpn':
      return !holdsCode(record[target], existing[target])
    case 'variant_name': {
      const [name, storedName] = [record.variant_name ?? '', (existing.variant_name ?? '').trim()]
      const storedParts = storedName.split(' / ')
      // The size "3-4" comes back as "03-Apr", also beside a colour.
      const isRewritten =
        name.split(' / ').length === storedParts.length &&
        name.split(' / ').every((part, at) => {
          const stored = storedParts[at] ?? ''
          return part === stored || valuesSeenIn(plain(stored)).includes(writtenValue(plain(part)) ?? '')
        })
      return name !== storedName && !isRewritten && !isPartOf(name, storedName)
    }
    case 'category_id':
      return record.category_id !== existing.category_id
    case 'subcategory_id':
      // Subcategories of different categories can have the same name.
      return (
        plain(record.subcategory_id) !== plain(existing.subcategory_name) ||
        (record.category_id !== undefined && record.category_id !== existing.category_id)
      )
    case 'description': {
      const storedDescription = details.descriptions.get(existing.product_id)?.trim() ?? ''
      const text = record.description ?? ''
      return text !== storedDescription && details.clean(text).trim() !== storedDescription
    }
    case 'image': {
      // In an export, variants without an image of their own have their product's.
      const isForAll = showsProduct({ record, leads }, existing, details)
      const ownImage = isForAll ? '' : details.variantImages.get(existing.variant_id)
      const image = (isForAll && record.product_image) || record.image
      return image !== (existing.image ?? '') && image !== ownImage
    }
    case 'tags':
    case 'seo_keywords':
      return asList(record[target] ?? []) !== asList(existing[target])
    case 'online_price':
      // None is stored as 0 or null.
      return (record[target] || 0) !== (existing[target] || 0)
    case 'online_sale_price': {
      const [sale, stored] = [listedSale(record, details), storedSale(existing, details)]
      const hasOtherDates = (['from', 'until'] as const).some(
        (end) => sale[end] !== undefined && sale[end] !== stored[end],
      )
      return sale.price !== stored.price || (sale.price > 0 && hasOtherDates)
    }
    case 'is_online_enabled':
      return record.is_online_enabled !== existing.is_online_enabled
    default: {
      const storedValue = existing[target]
      const value = record[target]
      return typeof value === 'number'
        ? value !== storedValue
        : String(value ?? '') !== String(storedValue ?? '').trim()
    }
  }
}
