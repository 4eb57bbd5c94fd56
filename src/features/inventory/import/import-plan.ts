import type { CustomFieldDefinition } from '@/services/custom-fields'
import { asScanned, barcodeOfOldNumber, SCANNED } from '@/services/products/barcode-types'
import { isTotal } from '@/services/products/column-names'
import { isImei } from '@/services/products/imei'
import { isSoldForOther, pricesSoldAsOne } from '@/services/products/online-price'
import type { InventoryItem } from '@/services/products/product-records'
import { nameWithSize } from '@/services/products/size-names'
import { lastCategoryIn } from '@/services/taxonomy/category-path'
import { isWebAddress } from '../editor/media/image-address'
import type { ImportTarget, NamedRow } from './columns/target-fields'
import { productsWithNewSizes } from './rows/new-sizes'
import { clearBasePrices, clearUnevenPrices, ONLINE_PRICES } from './rows/online-prices'
import { phoneReader } from './rows/phones'
import { type JoinedRow, joinProductRows } from './rows/product-rows'
import { valuesSeenIn, writtenValue } from './rows/rewritten-text'
import {
  differs,
  holdsCode,
  isNameOf,
  type KnownDetails,
  plain,
  VARIANT_FIELDS,
  withoutZeros,
} from './rows/row-changes'
import { hasLostDigits, type ImportRow, lostDigits, type RowFixes, STOCK_BELOW_ZERO } from './rows/row-record'

export interface PlannedRow extends JoinedRow {
  /** The variant that has the row's SKU. */
  existing: InventoryItem | null
  /** What an update would write. */
  changedFields: ImportTarget[]
  /** Why the row can't be imported. */
  problem: string | null
  /** Rows that make one product, by the group's name in lower case; empty for a product of its own. */
  group: string
  /** Product-level fields count in the first row of each product of a group only. */
  leads: boolean
  /** Its online or sale price isn't that of all sizes of the product. */
  losesPrice: boolean
  /** A new size that the online price of its product is not meant for. */
  isSoldForOther: boolean
  /** A new product that has the name of another, in the store or further up in the file, where no size tells them apart. */
  isNamesake: boolean
  /** The file's prices would sell it for less than it costs, or for hardly more, which it didn't so far. */
  isSoldAtCost: boolean
  /** Another product or size that has the row's barcode, in the store or further up in the file. */
  codeOwner: string | null
  /** Another row has this very size further up in the file. */
  isRepeated?: boolean
  /** The store's SKU that a new product's would be without the zeros that spreadsheets drop. */
  skuWithZeros: string | null
}

export type ConflictAction = 'skip' | 'overwrite'
export type ConflictType = 'none' | 'minor_changes' | 'major_changes'

/** A supplier's next prices may be that much above what the goods have cost so far. */
const USUAL_RAISE = 1.1

const MAJOR_FIELDS = ['price', 'stock', 'threshold'] as const

/** Rows that repeat the SKU of an earlier one, whatever its case, and where the merchant finds that. */
function findDuplicateSkuRows(rows: readonly ImportRow[]): Map<number, ImportRow> {
  const firstRows = new Map<string, ImportRow>()
  const repeatedSkus = new Map<number, ImportRow>()
  for (const row of rows) {
    const sku = plain(row.record.sku)
    if (!sku) continue
    const firstRow = firstRows.get(sku)
    if (firstRow === undefined) firstRows.set(sku, row)
    else repeatedSkus.set(row.number, firstRow)
  }
  return repeatedSkus
}

/** The number of its unit barcodes replaces a stock that was counted without them. */
const recounts = ({ record, existing }: PlannedRow): boolean =>
  existing !== null && existing.tracking_mode !== 'barcode' && record.tracking_mode === 'barcode'

/** With the stock, where new unit barcodes change it. */
export const shownChanges = (row: PlannedRow): ImportTarget[] =>
  recounts(row) && row.record.scannedBarcodes?.length !== row.existing?.stock
    ? [...new Set<ImportTarget>(['stock', ...row.changedFields])]
    : row.changedFields

export function conflictTypeOf(row: PlannedRow): ConflictType {
  const { given, existing, changedFields } = row
  if (!existing || changedFields.length === 0) return 'none'
  // Empty and unmapped cells are never written, but compare as 0, so that the merchant decides about the row.
  const isMajor = (field: (typeof MAJOR_FIELDS)[number]) =>
    given.has(field) ? changedFields.includes(field) : Boolean(existing[field])
  return recounts(row) || MAJOR_FIELDS.some(isMajor) ? 'major_changes' : 'minor_changes'
}

/** Products whose sizes a list calls by names of their own, which can't all be the product's. */
function productsNamedBySize(
  rows: readonly JoinedRow[],
  existingOf: (row: ImportRow) => InventoryItem | null,
): ReadonlySet<string> {
  const names = new Map<string, string>()
  const products = new Set<string>()
  for (const row of rows) {
    const [item, name] = [existingOf(row), plain(row.record.name)]
    if (!item || !name || isNameOf(row.record, item)) continue
    if ((names.get(item.product_id) ?? name) !== name) products.add(item.product_id)
    names.set(item.product_id, name)
  }
  return products
}

/** The row is a new size of a product in the store, found by its name alone. */
export const joinsByName = ({ group, record }: PlannedRow): boolean =>
  group !== '' && group !== plain(record.product_group)

/** The names that new products of different sizes share, as if they were one. */
export function namesApart(rows: readonly PlannedRow[]): string[] {
  const names = rows.flatMap(({ role, existing, problem, group, record }) =>
    role === 'goods' && !existing && !problem && !group && record.variant_name ? (record.name ?? []) : [],
  )
  const seen = new Set<string>()
  return [...new Set(names.filter((name) => seen.has(plain(name)) || !seen.add(plain(name))))]
}

/** The row has another stock for a variant whose barcodes are its stock. */
export const hasUnusedCount = ({ record, given, existing, changedFields }: PlannedRow): boolean =>
  existing?.tracking_mode === 'barcode' &&
  given.has('stock') &&
  (record.listed_stock ?? record.stock) !== existing.stock &&
  !changedFields.includes('barcode')

/** The row has several barcodes, of which each is taken for one unit, but counts more or fewer units. */
export const hasOtherCodes = ({ record, given, existing, problem }: PlannedRow): boolean =>
  existing?.tracking_mode !== 'barcode' &&
  !problem &&
  given.has('stock') &&
  record.scannedBarcodes !== undefined &&
  record.scannedBarcodes.length !== record.listed_stock

/** A cell holds several codes that all units have. Scanners send one of them, so the till would find the product by none. */
export const hasJoinedCodes = ({ record, existing, changedFields, problem }: PlannedRow): boolean =>
  !problem &&
  (['barcode', 'gtin'] as const).some((field) => {
    const codes = (record[field] ?? '')
      .split(/[\s,;/|]+/)
      .filter((code) => SCANNED.test(asScanned(code)) || isImei(code))
    return codes.length > 1 && (!existing || changedFields.includes(field))
  })

/** The row has a count for goods that stand further up in the file too, such as those of a second store room. */
export const isCountedAgain = ({ record, given, isRepeated }: PlannedRow): boolean =>
  isRepeated === true && given.has('stock') && (record.stock ?? 0) > 0

/** A new size that a spreadsheet has made a date of, as of "3-4". */
export const hasDateForSize = ({ role, record, existing, problem }: PlannedRow): boolean =>
  role === 'goods' &&
  !existing &&
  !problem &&
  (record.variant_name ?? '').split(' / ').some((part) => writtenValue(plain(part)))

/** New products and sizes that the store has deleted before, maybe since they were sold. */
export const deletedBefore = (rows: readonly PlannedRow[], { deletedSkus }: KnownDetails): string[] =>
  rows.flatMap(({ existing, problem, record: { name, sku = '' } }) =>
    !existing && !problem && deletedSkus.has(sku) ? (name ?? sku) : [],
  )

/** New sizes of a product that have the name of another one, as "Black" of 30 ml and of 120 ml. */
export function sizesNamedAlike(rows: readonly PlannedRow[]): string[] {
  const seen = new Set<string>()
  const names = rows.flatMap(({ role, record, group, existing, problem }) => {
    const { name, variant_name = '' } = record
    if (role !== 'goods' || !group || existing || problem) return []
    const key = `${group}\n${plain(variant_name)}`
    const isSeen = seen.has(key)
    seen.add(key)
    return isSeen ? `${name ?? ''} ${variant_name}`.trim() : []
  })
  return [...new Set(names)]
}

/** The products whose sizes have different values of a custom field, of which a product has one for all. */
export function unevenCustomFields(rows: readonly PlannedRow[]): string[] {
  const values = new Map<string, string>()
  const names = rows.flatMap(({ role, problem, existing, group, record }) => {
    const product = existing?.product_id ?? group
    if (role !== 'goods' || problem || !product) return []
    const isUneven = Object.entries(record.custom).some(([field, value]) => {
      const key = `${product} ${field}`
      if (!values.has(key)) values.set(key, value)
      return values.get(key) !== value
    })
    return isUneven ? (record.name ?? existing?.name ?? []) : []
  })
  return [...new Set(names)]
}

/**
 * The product is on sale, and the row says nothing about that in a file that tells of sale prices. An empty cell changes
 * nothing, but the merchant may mean that the sale is over.
 */
export const staysOnSale = ({ existing, given, leads, problem, record }: PlannedRow): boolean => {
  const sale = existing?.online_sale_price
  if (!sale || !leads || problem || given.has('online_sale_price')) return false
  return sale < (record.online_price || existing.online_price || record.price || existing.price)
}

/** The row changes what the till charges, and not the product's own online or sale price, of which the file says nothing. */
export const keepsOnlinePrice = ({ existing, changedFields, given, problem }: PlannedRow): boolean =>
  !problem &&
  changedFields.includes('price') &&
  Boolean(existing?.online_price || existing?.online_sale_price) &&
  !ONLINE_PRICES.some((field) => given.has(field))

export const duplicateSkuText = (sku: string) => `Duplicate SKU '${sku}' already exists`

/** The file has less than 0 of goods that are there: old tills sold on when nothing was left. */
export const keepsStock = ({ existing, unreadable }: Pick<PlannedRow, 'existing' | 'unreadable'>): boolean =>
  existing !== null && unreadable.includes(STOCK_BELOW_ZERO)

/** Of goods that the store doesn't sell, in a list that only changes those it does. */
const NOT_SOLD =
  'Your store has no product with this code. To add it, choose Product Name, Category and Stock Quantity in the mapping step'

/** The list can't tell which is meant. */
const SHARED_CODE = 'Several of your products have this code. Change them in Bulk Edit'

/** Nothing is wrong with the row, so there is nothing to fix in it. */
export const isNotSold = (reason: string | null) => reason === NOT_SOLD
export const isAmbiguous = (reason: string | null) => reason === SHARED_CODE

interface Checked
  extends Pick<PlannedRow, 'record' | 'unreadable' | 'shortened' | 'existing' | 'changedFields'> {
  /** The row that has the SKU first. */
  duplicateOf?: ImportRow
  /** The row adds to a product that has its name and category already. */
  isContinued: boolean
  /** Several products have the barcode that stands in place of the SKU. */
  isShared: boolean
  isCategory: (id: string) => boolean
}

const codesOf = ({ record: { scannedBarcodes, barcode } }: Pick<ImportRow, 'record'>) =>
  scannedBarcodes?.join() ?? barcode

const REPEATED = 'Duplicate SKU within this file'

/** Suppliers list phones with a row for each, where the import takes the codes of all pieces in one cell. */
function duplicateText(row: Pick<ImportRow, 'record'>, first: ImportRow): string {
  const isOtherPiece = codesOf(row) && codesOf(row) !== codesOf(first)
  return [
    REPEATED,
    ...(row.record.variant_name ? ['Each size needs one of its own, such as its name and size'] : []),
    `If this is another batch, add its stock to that in row ${first.shownNumber}`,
    ...(isOtherPiece
      ? ['If each piece has a barcode of its own, write them all there, separated by commas']
      : []),
    ...(isOtherPiece && isImei(codesOf(row) ?? '')
      ? ['Or write the same into all other columns of these phones, such as one cost price']
      : []),
  ].join('. ')
}

/** Why a row can't be imported. For existing products, required cells may be empty. */
function validateRowForImport(row: Checked): string | null {
  const { record, unreadable, shortened, existing, changedFields, duplicateOf, isContinued, isCategory } = row
  if (duplicateOf) {
    const { sku = '' } = record
    return hasLostDigits(sku)
      ? `Missing/invalid required field(s): SKU (${lostDigits(sku)})`
      : duplicateText(row, duplicateOf)
  }
  if (!existing && isTotal(record.sku)) return 'This line has the sums of the list, and is no product'
  // No column and no answer was chosen for these.
  const isWithoutDetails = !isContinued && (record.name === undefined || record.category_id === undefined)
  if (!existing && row.isShared) return SHARED_CODE
  if (!existing && record.sku && (isWithoutDetails || record.stock === undefined)) return NOT_SOLD
  const counts = (field: ImportTarget) => !existing || changedFields.includes(field)
  const missingNames: string[] = []
  if (!existing && !isContinued && !record.name) missingNames.push('name')
  if (!record.sku) missingNames.push('SKU')
  for (const [field, label] of [
    ['price', 'price'],
    ['cost_price', 'cost price'],
  ] as const) {
    const amount = record[field] ?? 0
    if (Number.isNaN(amount)) missingNames.push(`${label} (invalid number)`)
    else if (counts(field) && amount <= 0) missingNames.push(label)
  }
  if (!existing && !isContinued && !record.category_id) missingNames.push('category')
  // Where it has none, the rest of the row still counts.
  const hasStartingStock = keepsStock(row) || (!existing && (record.stock ?? 0) >= 0)
  missingNames.push(...unreadable.filter((fault) => !(hasStartingStock && fault === STOCK_BELOW_ZERO)))
  for (const [field, label] of [
    ['barcode', 'barcode'],
    ['gtin', 'GTIN'],
  ] as const) {
    const cell = shortened[field]
    // A product that is there keeps its own.
    if (cell && !holdsCode(cell, existing?.[field])) missingNames.push(`${label} (${lostDigits(cell)})`)
  }
  if (missingNames.length > 0) return `Missing/invalid required field(s): ${missingNames.join(', ')}`
  if (record.category_id && !isContinued && !isCategory(record.category_id)) {
    return `Category "${record.category_id}" does not exist — choose one for such products in the mapping step`
  }
  return null
}

/**
 * A scanned code without the zeros that lists put before it and spreadsheets drop. A book's old number is the same as the
 * barcode on it.
 */
function scannedCode(code: string): string {
  const digits = withoutZeros(asScanned(code))
  return barcodeOfOldNumber(digits) ?? (SCANNED.test(digits) ? digits : code)
}

/** What lists call EAN or UPC is kept as GTIN, and others have the same as barcode. */
const codeOf = ({ barcode, gtin }: { barcode?: string | null; gtin?: string | null }) =>
  scannedCode(barcode || (SCANNED.test(gtin ?? '') && gtin) || '') || null

/** Barcodes that don't tell which product is meant, as those of a wine that has the same in each vintage. */
function sharedCodes(items: readonly InventoryItem[]): ReadonlySet<string> {
  const seen = new Set<string>()
  const shared = new Set<string>()
  for (const item of items) {
    const code = codeOf(item)
    if (code && (item.shares_barcode || seen.has(code))) shared.add(code)
    if (code) seen.add(code)
  }
  return shared
}

/**
 * Finds the store's variants by their SKU in any case; the first wins if two differ only in that. A number is found without
 * its leading zeros too, which a spreadsheet may have dropped from this file, or from the one that brought the goods, and a
 * code as the date or number that a spreadsheet has made of it. A list without SKUs has barcodes or names in their place.
 */
export function skuFinder(items: readonly InventoryItem[]) {
  const itemsBySku = items.toReversed().map((item) => [plain(item.sku), item] as const)
  const variants = new Map([
    ...itemsBySku.map(([sku, item]) => [withoutZeros(sku), item] as const),
    ...itemsBySku,
  ])
  const scanned = new Map<string, InventoryItem>()
  const shared = sharedCodes(items)
  for (const item of items) {
    const code = codeOf(item)
    // Shorter ones may be another product's SKU.
    if (code && SCANNED.test(code) && !shared.has(code)) scanned.set(code, item)
  }
  const named = new Map<string, InventoryItem | undefined>()
  for (const item of items) {
    const name = plain(nameWithSize(item.name, item.variant_name))
    named.set(name, named.has(name) ? undefined : item)
  }
  const rewritten = new Map<string, InventoryItem[]>()
  for (const item of items) {
    const code = plain(item.sku)
    for (const value of valuesSeenIn(code)) rewritten.set(value, [...(rewritten.get(value) ?? []), item])
  }
  return (sku: string | null | undefined, record?: NamedRow): InventoryItem | undefined => {
    const code = plain(sku)
    const fullName = nameWithSize(record?.name, record?.variant_name)
    const value = writtenValue(code)
    const alike = (value && rewritten.get(value)) || []
    // "2-Jan" may be 01-02 or 02-01: the name tells.
    const [meant, other] = alike.length > 1 ? alike.filter((item) => record && isNameOf(record, item)) : alike
    return (
      variants.get(code) ??
      variants.get(withoutZeros(code)) ??
      scanned.get(scannedCode(code)) ??
      (other ? undefined : meant) ??
      (record && [record.name, fullName].some((name) => code && code === plain(name))
        ? named.get(plain(fullName))
        : undefined)
    )
  }
}

/** The row has the product's barcode in place of its SKU. */
const isListedByCode = ({ sku }: ImportRow['record'], item: InventoryItem) =>
  SCANNED.test(scannedCode(sku ?? '')) && scannedCode(sku ?? '') === codeOf(item)

/** Suppliers list goods by their barcodes, under names that shoppers wouldn't understand. */
const hasSuppliersName = (record: ImportRow['record'], item: InventoryItem) =>
  isListedByCode(record, item) && withoutZeros(plain(record.sku)) !== withoutZeros(plain(item.sku))

/**
 * Another product may well be number 12 in a store that has a 0012, as in a file that lists both. Only a file without
 * names must mean goods that are there; elsewhere a variant's row often leaves its name to the row above.
 */
const isMeant = (record: ImportRow['record'], item: InventoryItem, listedSkus: ReadonlySet<string>) =>
  plain(record.sku) === plain(item.sku) ||
  (!listedSkus.has(plain(item.sku)) &&
    (record.name === undefined ||
      isNameOf(record, item) ||
      // A new name for it, or a supplier's.
      (codeOf(record) !== null && codeOf(record) === codeOf(item)) ||
      isListedByCode(record, item)))

interface Catalogue {
  items: readonly InventoryItem[]
  categories: readonly { id: string }[]
  details: KnownDetails
  customFields: readonly CustomFieldDefinition[]
}

/** Finds out for each row whose barcode its own already is. */
function codeOwners(
  items: readonly InventoryItem[],
  shared: ReadonlySet<string>,
  productOf: (row: JoinedRow) => string | undefined,
) {
  const owners = new Map<string, { product: string; name: string; size?: string }>()
  for (const item of items) {
    const code = codeOf(item)
    if (!code || owners.has(code)) continue
    const size = nameWithSize(item.name, item.variant_name)
    owners.set(code, { product: item.product_id, name: item.name, size: shared.has(code) ? undefined : size })
  }
  return (row: JoinedRow, existing: InventoryItem | null): string | null => {
    const { name, sku } = row.record
    const code = codeOf(row.record)
    if (!code) return null
    const product = productOf(row) || plain(sku)
    const owner = owners.get(code)
    if (!owner) owners.set(code, { product, name: name ?? sku ?? '' })
    // A new size with the code of one that is there is most likely that, under a supplier's name and SKU.
    return (owner && (owner.product !== product ? owner.name : !existing && owner.size)) || null
  }
}

/**
 * A category that the store lacks is the product's subcategory since the file first came. One that is only guessed moves no
 * product, which may have been put elsewhere because the guess was wrong.
 */
function withoutOtherCategory(row: JoinedRow, existing: InventoryItem): JoinedRow {
  const category = plain(lastCategoryIn(row.record.category_id ?? ''))
  const isSubcategory = category !== '' && category === plain(existing.subcategory_name)
  const isOtherGuess =
    row.guessedFrom !== undefined &&
    Boolean(existing.category_id) &&
    existing.category_id !== row.record.category_id
  if (!isSubcategory && !isOtherGuess) return row
  const given = new Set(row.given)
  const record = { ...row.record, category_id: undefined }
  given.delete('category_id')
  if (isOtherGuess) {
    given.delete('subcategory_id')
    record.subcategory_id = undefined
  }
  return { ...row, given, record, guessedFrom: undefined }
}

/** "One size" for each colour of a bag tells nothing, and would take their colours from them. */
function sizesSharedInProducts(
  rows: readonly JoinedRow[],
  existingOf: (row: JoinedRow) => InventoryItem | null,
) {
  const seen = new Map<string, string>()
  const shared = new Set<string>()
  for (const row of rows) {
    const existing = existingOf(row)
    const size = `${existing?.product_id} ${plain(row.record.variant_name)}`
    const storedName = plain(existing?.variant_name)
    if ((seen.get(size) ?? storedName) !== storedName) shared.add(size)
    seen.set(size, storedName)
  }
  return shared
}

/** What is printed on all of a kind, beside a count of them, is no further piece of goods that have codes of their own. */
const isOfKind = ({ record, given }: ImportRow, existing: InventoryItem): boolean =>
  existing.tracking_mode === 'barcode' &&
  SCANNED.test(record.barcode ?? '') &&
  given.has('stock') &&
  record.stock !== 1

const NOT_FOR_SALE = {
  existing: null,
  changedFields: [],
  losesPrice: false,
  isSoldForOther: false,
  isNamesake: false,
  isSoldAtCost: false,
  codeOwner: null,
  skuWithZeros: null,
}

/** Compares a file's rows with the catalogue: what each would create or change, and its errors. */
export function planImport(source: readonly ImportRow[], catalogue: Catalogue): PlannedRow[] {
  const { items, categories, details } = catalogue
  const file = joinProductRows(source)
  const findVariant = skuFinder(items)
  const listedSkus = new Set(file.map(({ record }) => plain(record.sku)))
  const existingOf = ({ record }: ImportRow) => {
    const variant = findVariant(record.sku, record)
    return variant && isMeant(record, variant, listedSkus) ? variant : null
  }
  // The store may keep as several products what a file groups. A new size joins the first of them, if that has sizes.
  const storedGroups = new Map<string, InventoryItem>()
  const splitGroups = new Set<string>()
  for (const row of file) {
    const [group, existing] = [plain(row.record.product_group), existingOf(row)]
    if (!group || !existing) continue
    const first = storedGroups.get(group)
    if (!first) storedGroups.set(group, existing)
    else if (!first.has_variants && first.product_id !== existing.product_id) splitGroups.add(group)
  }
  const grownProducts = productsWithNewSizes(
    file.filter(
      (row) => row.role === 'goods' && !existingOf(row) && !storedGroups.has(plain(row.record.product_group)),
    ),
    items,
  )
  /** The row's group; none for a new size that becomes a product of its own. */
  const groupOf = (row: JoinedRow) => {
    const group = plain(row.record.product_group)
    if (row.role !== 'goods' || existingOf(row)) return group
    if (splitGroups.has(group)) return ''
    if (storedGroups.has(group) || (group && group !== plain(row.record.name))) return group
    return grownProducts.get(plain(row.record.name)) ?? group
  }
  const productOf = (row: JoinedRow) => {
    if (row.role !== 'goods') return undefined
    const group = groupOf(row)
    return (existingOf(row) ?? storedGroups.get(group))?.product_id ?? (group || undefined)
  }
  const duplicates = findDuplicateSkuRows(file)
  // A repeated row is left out, and with it what it says about its product's prices.
  const pricedProductOf = (row: JoinedRow) => (duplicates.has(row.number) ? undefined : productOf(row))
  const priceOf = (row: JoinedRow) => row.record.price ?? existingOf(row)?.price
  const onlinePriceOf = (row: JoinedRow) =>
    (row.given.has('online_price') ? row.record.online_price : existingOf(row)?.online_price) || priceOf(row)
  const joinedRows = clearBasePrices(
    clearBasePrices(file, 'online_price', priceOf, pricedProductOf),
    'online_sale_price',
    onlinePriceOf,
    pricedProductOf,
  )
  const rows = clearUnevenPrices(
    clearUnevenPrices(joinedRows, 'online_price', pricedProductOf),
    'online_sale_price',
    pricedProductOf,
  )
  // One size's price must not become that of the sizes for which the file gives none. Different online prices leave the
  // product's own as it is; different sale prices end its sale.
  const partlyPriced = new Map<ImportTarget, ReadonlySet<string>>(
    ONLINE_PRICES.map((field) => {
      const isKept = (row: ImportRow, index: number) =>
        field === 'online_sale_price' || row.record[field] === rows[index]?.record[field]
      const pricedVariants = new Set(
        joinedRows.map(
          (row, index) => row.given.has(field) && isKept(row, index) && existingOf(row)?.variant_id,
        ),
      )
      const otherItems = items.filter(({ variant_id }) => !pricedVariants.has(variant_id))
      return [field, new Set(otherItems.map(({ product_id }) => product_id))]
    }),
  )
  const categoryIds = new Set(categories.map(({ id }) => id))
  const customFields = new Map(catalogue.customFields.map((field) => [field.field_name, field]))
  const begunProducts = new Set<string | undefined>()
  // Exports and error reports name a group by the id of its product.
  const knownProducts = new Set(items.map(({ product_id }) => product_id))
  for (const group of storedGroups.keys()) knownProducts.add(group)
  const takenNames = new Set(items.map(({ name }) => plain(name)))
  const shared = sharedCodes(items)
  const ownerOf = codeOwners(items, shared, productOf)
  const pricesOfSizes = pricesSoldAsOne(items)
  const namedBySize = productsNamedBySize(file, existingOf)
  const sharedSizes = sizesSharedInProducts(rows, existingOf)
  const asPhone = phoneReader(file)
  /** What rows of the store's own exports change about their products. */
  const editedProducts = new Set<string>()
  return rows.map((readRow, index) => {
    const existing = readRow.role === 'goods' ? existingOf(readRow) : null
    const row = asPhone(existing ? withoutOtherCategory(readRow, existing) : readRow, existing)
    const { record, given, role } = row
    const group = groupOf(row)
    const leads = !group || !begunProducts.has(productOf(row))
    if (group) begunProducts.add(productOf(row))
    if (role !== 'goods') {
      const isLost = role === 'picture' && !isWebAddress(record.image ?? '')
      const problem = isLost ? 'The picture has no web address' : null
      return { ...row, group, leads: false, problem, ...NOT_FOR_SALE }
    }
    // An export repeats what its products have in the row of each size, so any of them may have been edited.
    const isExported = group !== '' && group === existing?.product_id
    const differsIn = (target: ImportTarget, item: InventoryItem) => {
      if (!isExported || VARIANT_FIELDS.has(target) || ONLINE_PRICES.some((field) => field === target))
        return differs({ record, leads }, item, target, details, customFields)
      const edit = `${group} ${target}`
      if (editedProducts.has(edit) || !differs({ record, leads: true }, item, target, details, customFields))
        return false
      editedProducts.add(edit)
      return true
    }
    const changes = existing
      ? [...given].filter(
          (target) =>
            !(target === 'name' && namedBySize.has(existing.product_id)) &&
            !(
              target === 'variant_name' &&
              sharedSizes.has(`${existing.product_id} ${plain(record.variant_name)}`)
            ) &&
            !((target === 'name' || target === 'variant_name') && hasSuppliersName(record, existing)) &&
            !(target === 'stock' && keepsStock({ ...row, existing })) &&
            !(target === 'barcode' && isOfKind(row, existing)) &&
            differsIn(target, existing),
        )
      : []
    const changedFields = changes.filter(
      (target) => !partlyPriced.get(target)?.has(existing?.product_id ?? ''),
    )
    const losesPrice =
      changedFields.length < changes.length ||
      ONLINE_PRICES.some((field) => given.has(field) && record[field] !== joinedRows[index]?.record[field])
    const name = plain(record.name)
    const isNew = !existing && !knownProducts.has(group)
    const fullName = `${name}\n${plain(record.variant_name)}`
    const isNamesake = isNew && (takenNames.has(name) || takenNames.has(fullName))
    if (isNew) takenNames.add(record.variant_name ? fullName : name)
    const amountOf = (field: 'price' | 'cost_price') =>
      (given.has(field) ? record[field] : existing?.[field]) || 0
    const hadMargin = existing !== null && existing.price > (existing.cost_price ?? 0) * USUAL_RAISE
    const lowestPrice = amountOf('cost_price') * (hadMargin ? USUAL_RAISE : 1)
    const isPriced = !existing || changedFields.some((field) => field === 'price' || field === 'cost_price')
    const near = existing ? undefined : findVariant(record.sku)?.sku
    const differsByZeros = withoutZeros(plain(near)) === withoutZeros(plain(record.sku))
    const first = duplicates.get(row.number)
    const checkedRow = {
      ...row,
      isRepeated:
        first !== undefined &&
        plain(first.record.variant_name) === plain(record.variant_name) &&
        codesOf(first) === codesOf(row),
      existing,
      changedFields,
      losesPrice,
      isNamesake,
      isSoldAtCost:
        isPriced &&
        amountOf('price') > 0 &&
        // Many first lists have no costs, and name the price for both.
        (amountOf('price') < lowestPrice || (!existing && amountOf('price') === lowestPrice)),
      codeOwner: ownerOf(row, existing),
      skuWithZeros: near && differsByZeros && !listedSkus.has(plain(near)) ? near : null,
      isSoldForOther: !existing && isSoldForOther(record.price, pricesOfSizes.get(productOf(row) ?? '')),
    }
    const problem = validateRowForImport({
      ...checkedRow,
      duplicateOf: first,
      isContinued: existing ? !leads : knownProducts.has(group),
      isShared: shared.has(scannedCode(record.sku ?? '')),
      isCategory: (id) => categoryIds.has(id),
    })
    if (!problem && group) knownProducts.add(group)
    return { ...checkedRow, problem, group, leads }
  })
}

/**
 * A row as far as the merchant has agreed to it. What others changed after the preview stays changed, a unit sold for
 * one, and no product is written over that the preview did not show.
 */
export function asPreviewed(row: PlannedRow, previewedRow: PlannedRow, fixes?: RowFixes): PlannedRow {
  // A count that is the stock by now may have been made before the sale or after it.
  const changes = new Set([
    ...row.changedFields,
    ...previewedRow.changedFields.filter((field) => field === 'stock'),
  ])
  if (!row.existing || changes.size === 0) return row
  if (row.existing.variant_id !== previewedRow.existing?.variant_id) {
    return { ...row, existing: null, problem: row.problem ?? duplicateSkuText(row.record.sku ?? '') }
  }
  const isAgreed = (field: ImportTarget) => previewedRow.changedFields.includes(field) || fixes?.has(field)
  // A counted stock takes the place of the previewed one, not of what was sold since.
  const { stock, stock_raises } = previewedRow.existing
  const existing = { ...row.existing, stock, stock_raises }
  return { ...row, existing, changedFields: [...changes].filter(isAgreed) }
}

/** Rows whose SKU exists with different values, which the merchant decides about. */
export const conflictsOf = (rows: readonly PlannedRow[]) =>
  rows.filter((row) => !row.problem && conflictTypeOf(row) !== 'none')

/** Rows that would give a product the name of another in the file, as if the SKUs were only the numbers of its lines. */
export function misplacedRows(rows: readonly PlannedRow[]): PlannedRow[] {
  const names = new Set(rows.map(({ existing }) => plain(existing?.name)))
  return rows.filter(({ changedFields, record, existing }) => {
    const name = plain(record.name)
    return changedFields.includes('name') && names.has(name) && name !== plain(existing?.name)
  })
}

/** Minor changes are accepted by default; changes of price and stock are not. */
export const defaultAction = (row: PlannedRow): ConflictAction =>
  conflictTypeOf(row) === 'minor_changes' ? 'overwrite' : 'skip'

/** `details` are of other rows' product, and written with it. */
type Fate = 'create' | 'update' | 'fail' | 'skip' | 'unchanged' | 'picture' | 'details'

/** `undecided` applies to rows without a decision. */
export function fateOf(
  row: PlannedRow,
  actions: ReadonlyMap<number, ConflictAction>,
  undecidedAction: ConflictAction = 'skip',
): Fate {
  if (row.problem) return 'fail'
  if (row.role !== 'goods') return row.role
  if (!row.existing) return 'create'
  if (row.changedFields.length === 0) return 'unchanged'
  return (actions.get(row.number) ?? undecidedAction) === 'overwrite' ? 'update' : 'skip'
}

/** The rows that change a product for all its sizes, by its id and the field. */
export function productUpdates(
  rows: readonly PlannedRow[],
  selection: ReadonlySet<number>,
  actions: ReadonlyMap<number, ConflictAction>,
): ReadonlyMap<string, PlannedRow> {
  const updates = rows.filter((row) => selection.has(row.number) && fateOf(row, actions) === 'update')
  return new Map(
    updates.flatMap((row) =>
      row.changedFields.flatMap((target) =>
        VARIANT_FIELDS.has(target) ? [] : [[`${row.existing?.product_id} ${target}`, row] as const],
      ),
    ),
  )
}

export interface ImportSummary {
  total: number
  selected: number
  willImport: number
  updates: number
  /** Existing products that the merchant has chosen not to change. */
  kept: number
  willFail: number
  /** Goods that the store doesn't sell. */
  notSold: number
  /** Their code is that of several products. */
  ambiguous: number
  unchanged: number
  /** Further pictures of products. */
  pictures: number
  /** Not selected. */
  skipped: number
}

export function computeImportSummary(
  rows: readonly PlannedRow[],
  selection: ReadonlySet<number>,
  actions: ReadonlyMap<number, ConflictAction>,
): ImportSummary {
  const fates = { create: 0, update: 0, fail: 0, skip: 0, unchanged: 0, picture: 0, details: 0 }
  for (const row of rows) if (selection.has(row.number)) fates[fateOf(row, actions)]++
  const selectedRows = rows.filter(({ number }) => selection.has(number))
  const notSold = selectedRows.filter(({ problem }) => isNotSold(problem)).length
  const ambiguous = selectedRows.filter(({ problem }) => isAmbiguous(problem)).length
  return {
    total: rows.length,
    selected: selection.size,
    willImport: fates.create,
    updates: fates.update,
    kept: fates.skip,
    willFail: fates.fail - notSold - ambiguous,
    notSold,
    ambiguous,
    unchanged: fates.unchanged,
    pictures: fates.picture,
    skipped: rows.length - selection.size,
  }
}
