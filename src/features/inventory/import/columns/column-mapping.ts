import { currencyNamedIn } from '@/foundation/money/currencies'
import { formatCount } from '@/foundation/text/plural'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { pictureAddressesIn } from '@/services/media/picture-addresses'
import { asScanned, isRoundedCode, SCANNED } from '@/services/products/barcode-types'
import {
  COLUMN_NAMES,
  headerWords,
  isOptionInFile,
  isRowKind,
  isTotal,
} from '@/services/products/column-names'
import { attributeColumns, isOwnField } from '@/services/products/files/group-by-name'
import { isPercentage, parseLooseNumber } from '@/services/products/files/loose-number'
import { completeExport } from '@/services/products/files/shop-exports'
import { imeiIn } from '@/services/products/imei'
import { withoutNumberFormat } from '@/services/products/makers-code'
import { numbersOf } from './number-columns'
import { saleDatesOf, unclearSaleDate } from './sale-dates'
import {
  IMPORT_TARGET_FIELDS,
  type ImportDataType,
  type ImportField,
  type ImportFile,
  type ImportTarget,
  isHeadingRow,
  type NamedRow,
  shownRowNumber,
} from './target-fields'

export interface ColumnMapping {
  /** The header of the column; empty while none is chosen. */
  sourceField: string
  targetField: ImportTarget
  label: string
  required: boolean
  dataType: ImportDataType
  /** The column's first text. */
  sampleValue?: string
  /** Proposed for a header that only resembles the field's names. */
  isGuess?: boolean
  /** The column that fits, unless the file is a supplier's, as it seems. */
  invoiced?: string
  /** Columns with different numbers that all may be meant, or one that may mean something else. */
  candidates?: string[]
}

export interface ImportIssue {
  /** Where the merchant's spreadsheet shows the row; 0 for issues of the mapping as a whole. */
  row: number
  field: ImportTarget
  message: string
  severity: 'error' | 'warning'
}

export const isBlocking = ({ row, severity }: ImportIssue) => row === 0 && severity === 'error'

const NUMBER_FIELDS = new Set<ImportField>(
  IMPORT_TARGET_FIELDS.flatMap(({ key, dataType }) => (dataType === 'number' ? key : [])),
)

/** Headings that resemble a field's names and hold something else. */
const OTHER_HEADER =
  / (tracker|policy|modifier group|price (type|unit)|weight unit|tax (class|code|status)|shipping class|alt text|position|label|attribute|metafield|option (\d+|one|two|three) (name|linked)|variation \d+|field type|compare at|included item) /

const plain = (text: string) => text.trim().toLowerCase()

/** Headers that match one field exactly; fuzzy matching never assigns them to another. */
const EXACT_NAMES = new Map<string, Set<ImportField>>()
for (const { key, label } of IMPORT_TARGET_FIELDS) {
  for (const name of [label, ...COLUMN_NAMES[key]].map(headerWords)) {
    EXACT_NAMES.set(name, new Set(EXACT_NAMES.get(name)).add(key))
  }
}

/** What the store itself pays. */
const COST =
  / (buy|buying|cost|purchase|supplier|vendor|dealer|trade|wholesale|landed|your|ek|einkauf|einkaufspreis|ihr|achat|revient|fournisseur|votre|coste|costo|compra|proveedor|su) /

/** What a store pays, or what it takes from other businesses. */
const isTradePrice = (header = '') => /^(?!.* cost ).* (wholesale|trade) /.test(headerWords(header))

/** What was once paid, many of the goods together, a change, or what stands in an account. */
const OTHER_AMOUNT =
  / (old|previous?|alt|alter|ancien|anterior|total|value|case|carton|crate|pallet|dozen|box|pack|inner|outer|ve|vpe|change|difference|increase|discount|account|date|deposit|shipping|delivery|freight|postage|packaging|handling|storage) |^ unit $/

const PER_MEASURE = '(per|by) (kg|g|gram|lb|oz|l|ml|litre|liter|m|weight|\\d+)'

/** Words beside a field's name that make a number another one: "Stock status", "Shipping cost", "Minimum order". */
const OTHER_NUMBER: Partial<Record<ImportField, RegExp>> = {
  stock:
    / (code|id|alert|manage|minimum|min|maximum|max|reorder|restock|composite|track|tracking|sold|order|ordered|transit|incoming|reserved|system|expected|value|cost|price|account|case|carton|crate|pallet|box|pack|inner|outer|bundle|per|date|counted (by|on|at)|status?|location|keeper|day|week|turnover|cover|take|discount|from|online|supplier|vendor|shipped|received|returned|needed|required|suggested|low|safety|threshold|weight|due|paid|bf|b f|forward|alerte|securite|mini|minimo|maximo|soll|theorique) |^ (stock|qty|quantity) (in|out) $|^ stock (no|number|ref|reference|item|name|description) $|^ sell $/,
  price: new RegExp(
    ` (minimum|min|maximum|max|last|competitor|distributor|bulk|member|staff|price (list|level|group|break)|${PER_MEASURE}) `,
  ),
  cost_price: new RegExp(` (stock|center|centre|code|${PER_MEASURE}) `),
  threshold: / (price|cost|margin|order|purchase|spend|age|value) |^ (amount|count) $/,
  weight_grams: / (case|carton|pallet|box|pack|price|class|unit|code|tare|stock|total|available) /,
}

const isNamed = (words: string) => / (name|title|nombre|nom|bezeichnung|designation|libelle) /.test(words)

/** The names of people, places, groups and sizes. */
const OTHER_NAME =
  / (supplier|vendor|manufacturer|brand|colou?r|size|shade|category|department|section|group|store|shop|branch|location|file|customer|contact|company|user|manager) /

const wordsIn = (text: string) => text.trim().split(' ')

/** Words beside a field's name that leave it what it is: a "Preferred vendor" is one, a "Vendor email" isn't. */
const COMPANIONS = new Set(
  wordsIn(
    'product item article good name title main default preferred primary custom full long short text html 1 the or and',
  ),
)
const OWN_COMPANIONS: Partial<Record<ImportField, string[]>> = {
  name: ['description', 'service', 'of'],
  description: ['sale'],
  sku: ['code', 'no', 'number', 'internal', 'our', 'id', 'seller'],
  image: ['url', 'link', 'src', 'featured'],
  barcode: ['code', 'no', 'number', 'unit', 'gtin', 'upc', 'ean', 'isbn', '13'],
  gtin: ['code', 'no', 'number', 'unit', 'barcode', 'upc', 'ean', 'isbn', '13'],
  mpn: ['code', 'no', 'number'],
  product_group: ['sku', 'code', 'no', 'id'],
  is_online_enabled: ['enabled', 'visibility', 'store', 'shop', 'square'],
}

/** Parts of these fields' names that may stand for the whole. */
const KNOWN_BY_PART = new Set<ImportField>(['price', 'cost_price', 'stock', 'sku', 'barcode', 'variant_name'])
const NAME_PART = /^ (selling|sell|retail|buying|buy|wholesale|supply|trade|count|code|variation) $/

/** "Buying" and "SP" where a currency stands beside them, as in "Retail (KES)" and "SP Kshs". */
const PRICE_IN_CURRENCY = /^ (buy|buying|bp|sell|selling|sp|retail) $/

const withoutCurrency = (header: string) =>
  headerWords(header.replace(currencyNamedIn(header) ?? /\b[ktu]?shs?\b/i, ''))

/** Whether a heading that isn't one of a field's names means it all the same, as it has all words of one. */
function resembles(field: ImportField, header: string, synonym: string): boolean {
  const [words, name] = [headerWords(header), headerWords(synonym)]
  if (!words.trim()) return false
  const owners = EXACT_NAMES.get(words)
  if (owners ? !owners.has(field) : OTHER_HEADER.test(words)) return false
  const price = withoutCurrency(header)
  const part = PRICE_IN_CURRENCY.test(price) ? price : words
  const isPart =
    part !== words && EXACT_NAMES.has(part)
      ? EXACT_NAMES.get(part)?.has(field)
      : KNOWN_BY_PART.has(field) && NAME_PART.test(part) && name.includes(part)
  if (!isPart && !words.includes(name)) return false
  if (field === 'price' && COST.test(words)) return false
  if ((field === 'price' || field === 'cost_price') && OTHER_AMOUNT.test(words)) return false
  if (NUMBER_FIELDS.has(field)) {
    // What the stock is worth.
    if (field === 'stock' && withoutCurrency(header) !== words) return false
    const isOnline = field === 'online_price' || field === 'online_sale_price'
    return isOnline ? / (online|web|store|ecommerce) .*price /.test(words) : !OTHER_NUMBER[field]?.test(words)
  }
  if (field === 'variant_name') return / (name|title|variant|variation|option|size|colou?r) $/.test(words)
  if (field === 'name' && isNamed(words)) return !OTHER_NAME.test(words)
  const nameWords = wordsIn(name)
  return wordsIn(words).every(
    (word) => nameWords.includes(word) || COMPANIONS.has(word) || OWN_COMPANIONS[field]?.includes(word),
  )
}

/** Names that may mean something else, and would replace what goods have where a list only changes them. */
const LOOSE_NAMES: Partial<Record<ImportField, RegExp>> = {
  category_id: /^ (type|section|class|group) $/,
  brand: /^ (supplier|lieferant|fournisseur) /,
  variant_name: / (size|große|grosse|taille|talla|strength|shade|vintage) /,
}

const SKU = / sku /

/** A shop system's export has its own number of a product too, under "Product ID" or "Item number". */
const isOwnSku = (header: string) =>
  SKU.test(headerWords(header)) &&
  !/ (supplier|vendor|manufact|manufacturer|parent|composite|included|old) /.test(headerWords(header))

const SALE = / (sale|special|discount|offer|promo) /

/** What goods cost for a while; the "Sales price" is the normal one. */
const isReduced = (header: string) => SALE.test(headerWords(header.replace(/\bsales\b/i, '')))

const WITHOUT_TAX =
  / (excl|excluding|exclusive|ex|exkl|zzgl|without (vat|gst|tax)|ohne (mw ?st|ust|steuer)|(sin|sem) iva|net|netto|ht) /
const WITH_TAX =
  / (incl|including|inclusive|inc|inkl|with (vat|gst|tax)|mit (mw ?st|ust|steuer)|(con|com) iva|gross|brutto|ttc) /

/** "Price (KES)", "Price incl. VAT" and "Normal price", but not "Minimum price" or "Price per kg". */
const isNormalPrice = (header: string) =>
  /^ ((normal|regular|full|standard|original|list|retail|selling|unit) )?price (?!per )/.test(
    headerWords(header),
  )

const QUANTITY = /^ (qty|quantity|menge|quantite|qte|cantidad)( (ordered|invoiced|shipped|delivered))? $/
/** An invoice or order has a column for each: how many, at how much, and what the line comes to or the price of one. */
const INVOICE = [
  QUANTITY,
  / (price|rate|cost|preis?|einzelpreis?|prix|precio) /,
  /^ (((line|item|net) )?amount|((line|item|net) )?total|total (price|amount)|ext(ended)? (price|amount)|gesamtpreis?|montant( ht)?|importe|unit price|einzelpreis?|prix unitaire|precio unitario) $/,
]

/** A supplier's list, whose stock is the supplier's. */
const SUPPLIERS_PRICE = / (your|ihr|votre) (\p{L}+ )?(price|cost|preis|prix) /u

const RECOMMENDED = / (rrp|msrp|srp|uvp|pvp|recommended|retail) /

/** What others recommend, whatever the store takes. */
const SUPPLIERS_ADVICE = / (rrp|msrp|srp|uvp|recommended) /

/** What the store takes, as a rule. A supplier's "Our price" is what the store pays, so the merchant chooses. */
const STORES_PRICE = /^(?!.* recommended ).* (our|my|shop|store|till|retail) /

/** What has come and gone since the opening stock, or is left of it. */
const MOVEMENT =
  /^ ((qty|quantity|stock) )?(in|out|received|purchase|sale|sold|issued|bal|balance|closing)( (qty|quantity|stock|bal|balance))? $/

/** What somebody has counted beside the booked stock, often with its day. A "Count" may also be what a pack holds. */
const RECOUNT =
  /^ (((stock|inventory|year end|our) (count|counted)|count|counted|found|recount|stock ?(take|taking)|on( the)? shelf|actual|(actual|real|new) (stock|qty|quantity|count))( \d+| (jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*)*|stock(( \d+){2,3}|( \d+)? (jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*( \d+)*)) $/
const RECOUNT_ABROAD =
  /^ (inventur|zahlung|zahlmenge|zahlbestand|gezahlt|inventaire|(qte|quantite|stock) (comptee?|inventoriee?|reel(le)?|physique))( (vom|am|du|au|\d+))* $/

/** "Compté" is a count, but a "Compte" the account that sales are booked on. */
const isRecount = (header: string) =>
  [RECOUNT, RECOUNT_ABROAD].some((names) => names.test(headerWords(header))) || plain(header) === 'compté'

/** What is there or was, and nobody's count. */
const OTHER_STOCK = / (opening|available) /

/** Numbers that are mostly the booked ones, and few by chance: what was counted, whatever the store calls it. */
function agreesMostly(rows: ImportFile['rows'], booked: number, other: number): boolean {
  const pairs = rows
    .map((cells) => [cells[booked]?.trim(), cells[other]?.trim()])
    .filter(([, count]) => count)
  const equal = pairs.filter(([stock, count]) => stock === count)
  return equal.length >= pairs.length / 2 && new Set(equal.map(([stock]) => stock)).size > 2
}

/** The stock in a list kept by hand, and what a pack holds in others. */
const PIECES = /^ (no of )?(pc|piece) $/

/** What is "available" beside it is the store's own stock. */
const OWN_STOCK = / (on hand|committed|reserved|location) /

/** What the store takes, which no supplier's invoice says. */
const OWN_PRICE = / (selling|sell|sp|s p|s price|verkaufspreis|vk|venta|vente) /

const CELLS_LOOKED_AT = 50

/** The first texts of each column. */
function samplesOf({ headers, rows }: ImportFile): string[][] {
  return headers.map((_, column) => {
    const texts: string[] = []
    for (const cells of rows) {
      const text = cells[column]?.trim()
      if (text && texts.push(text) === CELLS_LOOKED_AT) break
    }
    return texts
  })
}

/** So accounting programs tell goods from other lines of an invoice. */
const ITEM_TYPE = /^((non-?)?inventory( part| item)?|service|discount)$/i

/** "30 x 20 x 10" or "30 cm", and not "S", "38" or "500 ml". */
const isMeasure = (text: string) => /\d\s*([x×*]\s*\d|(cm|mm|in)\b|")/i.test(text)

const isShort = (text: string) => text.length <= 80 && !/[<\n]/.test(text)

const isScannable = (text: string) => /^'?(\d{8}|\d{12,14})$/.test(text)

/** "LG-60371" or "12", which "Item" and "Article" may hold beside the names. */
const isCode = (text: string) => /^\S*\d\S*$/.test(text)

/** "KES 500" and "12 pcs", but not "Dog food 4kg". */
const isNumber = (text: string) => /^\D{0,8}\d/.test(text) && !Number.isNaN(parseLooseNumber(text))

/** Kilograms or pounds, where neither the column nor its texts name a unit. */
const areNoGrams = (header: string, texts: readonly string[]) =>
  !/ (kg|g|gram|lb|oz) /.test(headerWords(header)) &&
  texts.every((text) => !/\p{L}/u.test(text)) &&
  texts.some((text) => parseLooseNumber(text) % 1 > 0 && parseLooseNumber(text) < 100)

/** When a book was published says nothing of whether it is sold online. */
const hasYear = (text: string) => /\b(1[5-9]|20)\d\d\b/.test(text)

/** Whether a column's texts can be what the field holds. */
function holds(field: ImportField, header: string, texts: readonly string[]): boolean {
  if (texts.length === 0) return true
  if (field === 'is_online_enabled') return !texts.some(hasYear)
  if (field === 'name') return isNamed(headerWords(header)) || texts.length === 1 || !texts.every(isCode)
  // A supplier's codes would take the place of those that the till scans.
  if (field === 'barcode' && headerWords(header) === ' code ') return texts.some(isScannable)
  if (field === 'category_id') return !texts.every((text) => isRowKind(text) || ITEM_TYPE.test(text))
  if (field === 'dimensions_cm' || field === 'variant_name') {
    const owners = EXACT_NAMES.get(headerWords(header))
    // "Size" may be either.
    if (owners?.has('dimensions_cm') && owners.has('variant_name'))
      return texts.every(isMeasure) === (field === 'dimensions_cm')
    return field === 'variant_name' || texts.some(isMeasure)
  }
  return !NUMBER_FIELDS.has(field) || texts.filter(isNumber).length >= texts.length / 2
}

interface Match {
  header: string
  isGuess: boolean
}

/**
 * The best matching column for a field, by its name and by what it holds. Those of the store's own fields, `ownHeaders`, are
 * only taken for what each product must have: an export's "Notes" are no descriptions.
 */
function findMatchingHeader(
  field: ImportField,
  headers: readonly string[],
  samples: readonly string[][],
  ownHeaders: ReadonlySet<string>,
): Match | undefined {
  const { label = '', ...target } = IMPORT_TARGET_FIELDS.find(({ key }) => key === field) ?? {}
  const synonyms: readonly string[] = COLUMN_NAMES[field]
  const isFree = (header: string) => !ownHeaders.has(header) || plain(header) === plain(label)
  const usableHeaders = headers.filter((header, column) => holds(field, header, samples[column] ?? []))
  const fittingHeaders = usableHeaders.filter(isFree)
  const filledHeaders = headers.filter(
    (header, column) => samples[column]?.length && fittingHeaders.includes(header),
  )
  const exactIn = (candidates: readonly string[]) => {
    for (const name of [...synonyms, label]) {
      const header =
        candidates.find((one) => plain(one) === plain(name)) ??
        candidates.find((one) => headerWords(one) === headerWords(name))
      if (header !== undefined) return { header, isGuess: false }
    }
    return undefined
  }
  const exact = exactIn(filledHeaders) ?? exactIn(fittingHeaders)
  if (exact) return exact
  const options = field === 'variant_name' ? filledHeaders.findLast(isOptionInFile) : undefined
  if (options !== undefined) return { header: options, isGuess: false }
  for (const synonym of synonyms) {
    // "Tax ID" is no SKU.
    if (synonym.length < 3) continue
    const alike = fittingHeaders.find((header) => resembles(field, header, synonym))
    if (alike !== undefined) return { header: alike, isGuess: true }
  }
  const isRequired = 'required' in target
  // Its rows are then refused one by one, with the text that is no number.
  const remainingHeaders = NUMBER_FIELDS.has(field) ? headers : usableHeaders
  return exactIn(isRequired ? remainingHeaders : remainingHeaders.filter(isFree))
}

/**
 * Columns of other numbers that may be meant as much as the found one: "Stock shop" beside "Stock cellar", the stock beside a
 * "Qty", which may be what came or is to be ordered, and the "Count" beside the stock.
 */
function rivalsOf(
  field: ImportField,
  { header, isGuess }: Match,
  { headers, rows }: ImportFile,
  samples: readonly string[][],
): string[] {
  const isQuantity = field === 'stock' && !isGuess && QUANTITY.test(headerWords(header))
  const isBooked = field === 'stock' && !/ (counted|physical) /.test(headerWords(header))
  if (!(isGuess || isBooked) || !NUMBER_FIELDS.has(field)) return []
  const own = headers.indexOf(header)
  const isMeant = (other: string, column: number) =>
    (isBooked && isRecount(other)) ||
    (isBooked &&
      !OTHER_STOCK.test(headerWords(other)) &&
      !EXACT_NAMES.has(headerWords(other)) &&
      agreesMostly(rows, own, column)) ||
    (isQuantity && EXACT_NAMES.get(headerWords(other))?.has(field)) ||
    (isGuess && COLUMN_NAMES[field].some((name) => name.length > 2 && resembles(field, other, name)))
  return headers.filter(
    (other, column) =>
      samples[column]?.length &&
      holds(field, other, samples[column]) &&
      isMeant(other, column) &&
      rows.some((cells) => cells[column]?.trim() !== cells[own]?.trim()),
  )
}

/** The first text in a column. */
function sampleValueFor(header: string, { headers, rows }: ImportFile): string {
  const column = headers.indexOf(header)
  return rows.find((cells) => cells[column]?.trim())?.[column]?.trim() ?? ''
}

/** The labels of custom fields, in lower case. */
export const ownFieldsOf = (customFields: readonly CustomFieldDefinition[]): ReadonlySet<string> =>
  new Set(customFields.map(({ field_label }) => plain(field_label)))

const PRODUCT_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

/** Whether a "Group" mostly holds goods of different names, as "Brakes" does, and not the sizes of one product. */
function isKind({ headers, rows }: ImportFile, group: string, name = '', size = ''): boolean {
  if (!/^ (product )?group $/.test(headerWords(group))) return false
  const [groupAt, nameAt, sizeAt] = [group, name, size].map((header) => headers.indexOf(header))
  const textIn = (cells: readonly string[], column = -1) => plain(cells[column] ?? '')
  const groups = new Map<string, { names: string[]; sizes: Set<string> }>()
  for (const cells of rows) {
    const [id, text] = [textIn(cells, groupAt), textIn(cells, nameAt)]
    // Many lists name a product in its first row only. The store's own exports call its group by an id.
    if (!id || (name && !text) || PRODUCT_ID.test(id)) continue
    const goods = groups.get(id) ?? { names: [], sizes: new Set() }
    goods.names.push(text)
    goods.sizes.add(textIn(cells, sizeAt))
    groups.set(id, goods)
  }
  const severalRows = [...groups.values()].filter(({ names }) => names.length > 1)
  const kinds = severalRows.filter(({ names, sizes }) => {
    if (!name) return sizes.size < names.length
    const wordsOfNames = names.map((text) => text.match(/\p{L}{3,}/gu) ?? [])
    const [first = [], ...others] = wordsOfNames
    const sharedWords = first.filter((word) => others.every((words) => words.some((one) => one === word)))
    // The sizes of several colours repeat their names.
    if (sizes.size > 1 && new Set(names).size < names.length)
      return sharedWords.length === 0 && first.length > 0
    return wordsOfNames.every((words) => words.length > sharedWords.length)
  })
  return kinds.length > 0 && kinds.length * 2 >= severalRows.length
}

/** Whether a mere "Price" lacks the tax of the "Price incl. VAT" beside it, which may also be empty or for 100 ml. */
function differByTax({ headers, rows }: ImportFile, ...columns: (string | undefined)[]): boolean {
  const places = columns.map((header) => headers.indexOf(header ?? ''))
  const ratios = rows.flatMap((cells) => {
    const [less = 0, more = 0] = places.map((at) => parseLooseNumber(cells[at])).sort((a, b) => a - b)
    return less < more ? more / less : []
  })
  return ratios.filter((ratio) => ratio < 1.4).length > ratios.length / 2
}

/** Proposes a column for each field. `addsTax` says whether the store adds tax to its prices. */
export function buildInitialMappings(
  file: ImportFile,
  customFields: readonly CustomFieldDefinition[],
  addsTax = false,
  sellsWholesale = false,
): ColumnMapping[] {
  const { headers } = file
  const samples = samplesOf(file)
  const ownFields = ownFieldsOf(customFields)
  const ownHeaders = new Set(headers.filter((_, column) => isOwnField(file, column, ownFields)))
  const category = findMatchingHeader('category_id', headers, samples, ownHeaders)?.header
  const name = file.nameHeader || findMatchingHeader('name', headers, samples, ownHeaders)?.header
  const group = findMatchingHeader('product_group', headers, samples, ownHeaders)?.header
  const size = findMatchingHeader('variant_name', headers, samples, ownHeaders)?.header
  const isGrouped = group !== undefined && group !== category && !isKind(file, group, name, size)
  const among = (field: ImportField, isMeant: (header: string) => boolean) => {
    const columns = headers.flatMap((header, column) => (isMeant(header) ? column : []))
    return findMatchingHeader(
      field,
      columns.map((column) => headers[column] ?? ''),
      columns.map((column) => samples[column] ?? []),
      ownHeaders,
    )
  }
  const priceAmong = (isMeant: (header: string) => boolean) => among('price', isMeant)
  /** Beside the price or cost of today. */
  const isNew = (header: string) =>
    headerWords(header).startsWith(' new ') && Boolean(samples[headers.indexOf(header)]?.length)
  const [taxed, taxedOtherwise] = addsTax ? [WITHOUT_TAX, WITH_TAX] : [WITH_TAX, WITHOUT_TAX]
  // The "Price" or "Unit price" beside a "Selling price" is most likely what the store pays.
  const ownPrice = priceAmong((header) => OWN_PRICE.test(headerWords(header)))
  const anyPrice = priceAmong(() => true)
  const storesPrice = SUPPLIERS_ADVICE.test(headerWords(anyPrice?.header ?? ''))
    ? priceAmong((header) => STORES_PRICE.test(headerWords(header)))
    : undefined
  const namedPrice =
    priceAmong(isNew) ?? (ownPrice?.isGuess ? undefined : ownPrice) ?? storesPrice ?? anyPrice
  const normalPrice =
    (isReduced(namedPrice?.header ?? '') ? priceAmong(isNormalPrice) : undefined) ?? namedPrice
  /** Whether a column has another's amounts with the tax, or without, as the store's prices are. */
  const isTaxed = (header: string, other = '') =>
    taxed.test(headerWords(header)) &&
    headerWords(header).startsWith(headerWords(other)) &&
    differByTax(file, other, header)
  const isTaxedOtherwise = taxedOtherwise.test(headerWords(normalPrice?.header ?? ''))
  const priceMatch =
    priceAmong(
      (header) =>
        (isTaxedOtherwise && taxed.test(headerWords(header))) || isTaxed(header, normalPrice?.header),
    ) ?? normalPrice
  const price = priceMatch?.header
  const sku = among('sku', () => true)
  const skuMatch = SKU.test(headerWords(sku?.header ?? '')) ? sku : (among('sku', isOwnSku) ?? sku)
  const matchOf = (field: ImportField) => {
    if (field === 'price') return priceMatch
    if (field === 'sku') return skuMatch
    if (field === 'online_price' || field === 'online_sale_price') {
      const match = among(field, () => true)
      const taxedHeader = headers.find((header) => header !== price && isTaxed(header, match?.header))
      return match && { ...match, header: taxedHeader ?? match.header }
    }
    if (field !== 'cost_price') return among(field, () => true)
    const cost = among(field, isNew) ?? among(field, (header) => !isTradePrice(header))
    if (cost) return cost
    const match = among(field, () => true)
    return match && { ...match, isGuess: true }
  }
  /** A supplier's list doesn't say for how much the store sells what it buys. */
  const isOwnList = Boolean(price && matchOf('cost_price') && !RECOMMENDED.test(headerWords(price)))
  // Without these it brings no new goods.
  const isOfChanges = headers.length > 2 && !(name && price)
  const isInvoice =
    category === undefined &&
    !(price && (matchOf('cost_price') || OWN_PRICE.test(headerWords(price)))) &&
    INVOICE.every((column) => headers.some((header) => column.test(headerWords(header))))
  const isSuppliers = headers.some((header) => SUPPLIERS_PRICE.test(headerWords(header)))
  const isOwnStock = isOwnList || headers.some((header) => OWN_STOCK.test(headerWords(header)))
  const pieces = headers.find(
    (header, column) =>
      isOwnList && PIECES.test(headerWords(header)) && holds('stock', header, samples[column] ?? []),
  )
  /** Beside the recommended price, one that the store may pay. */
  const mayBeCost =
    !matchOf('cost_price') &&
    ![RECOMMENDED, OWN_PRICE].some((names) => names.test(headerWords(price ?? ''))) &&
    headers.some((header, column) => RECOMMENDED.test(headerWords(header)) && samples[column]?.length)
  const hasOnlyTradePrice = isTradePrice(matchOf('cost_price')?.header)
  /** Beside a recommended price, or none, it is a supplier's, but a wholesaler has both for its own buyers. */
  const asksForCost =
    hasOnlyTradePrice && price !== undefined && (sellsWholesale || !SUPPLIERS_ADVICE.test(headerWords(price)))
  const hasSaleDates = saleDatesOf(file).columns.some((column) => samples[column]?.length)
  const mapped = (sourceField = '') => ({
    sourceField,
    sampleValue: sourceField ? sampleValueFor(sourceField, file) : undefined,
  })
  return [
    ...IMPORT_TARGET_FIELDS.map((field): ColumnMapping => {
      const match =
        matchOf(field.key) ??
        (field.key === 'stock' && pieces ? { header: pieces, isGuess: true } : undefined)
      const { header, isGuess } = match ?? {}
      const rivals =
        match && !isNew(match.header)
          ? rivalsOf(field.key, match, file, samples).filter((other) => {
              if (field.key === 'cost_price') return hasOnlyTradePrice || !isTradePrice(other)
              return field.key !== 'price' || !(taxedOtherwise.test(headerWords(other)) || isReduced(other))
            })
          : []
      // It lists what the store has bought, and for how much, or what the supplier has.
      const isInvoiced =
        (isInvoice &&
          (field.key === 'price' || (field.key === 'stock' && QUANTITY.test(headerWords(header ?? ''))))) ||
        (field.key === 'price' && mayBeCost) ||
        (field.key === 'stock' &&
          (isSuppliers || (!isOwnStock && / available /.test(headerWords(header ?? '')))))
      const isOpen = rivals.length > 0 || (field.key === 'cost_price' && asksForCost)
      const isTaken =
        // "Group" matches both fields; mapped to both, it would merge each category into one product.
        (field.key === 'product_group' && !isGrouped) ||
        // A supplier's pack sizes would rename the sizes that shoppers choose from.
        (field.key === 'variant_name' && !isGrouped && isGuess) ||
        (isOfChanges && LOOSE_NAMES[field.key]?.test(headerWords(header ?? ''))) ||
        // Lists that bring no new goods, as these have no cost price, would rename those that are there.
        (field.key === 'name' &&
          headerWords(header ?? '') === ' particular ' &&
          !(price && matchOf('cost_price'))) ||
        // Price lists call the name so. It would replace what shoppers read about the product.
        (field.key === 'description' &&
          (header === name ||
            (name === undefined &&
              headers.length > 2 &&
              samples[headers.indexOf(header ?? '')]?.every(isShort)))) ||
        // "Sales price" is what everybody pays. As a reduced price it would stay when the price is raised.
        (field.key === 'online_sale_price' &&
          header === price &&
          !hasSaleDates &&
          /\bsales\b/i.test(header ?? '')) ||
        // Nor is the "Sale price" beside "Sale price incl. VAT" a reduced one.
        (field.key === 'online_sale_price' && header !== price && header === normalPrice?.header) ||
        isInvoiced ||
        isOpen ||
        (field.key === 'stock' &&
          / opening /.test(headerWords(header ?? '')) &&
          headers.some((one) => MOVEMENT.test(headerWords(one)))) ||
        (field.key === 'weight_grams' &&
          areNoGrams(header ?? '', samples[headers.indexOf(header ?? '')] ?? [])) ||
        // What goods cost for some days is not their price afterwards.
        (field.key === 'price' && hasSaleDates && SALE.test(headerWords(header ?? '')))
      return {
        ...mapped(isTaken ? undefined : header),
        targetField: field.key,
        label: field.label,
        required: 'required' in field,
        dataType: field.dataType,
        ...(isGuess && !isTaken && { isGuess }),
        ...(isInvoiced && { invoiced: header }),
        ...(header && isOpen && { candidates: [header, ...rivals] }),
      }
    }),
    ...customFields.map(
      ({ field_name, field_label, field_type }): ColumnMapping => ({
        ...mapped(headers.find((header) => plain(header) === plain(field_label))),
        targetField: `custom:${field_name}`,
        label: field_label,
        required: false,
        dataType: field_type === 'number' ? 'number' : 'string',
      }),
    ),
  ]
}

/** The fields for which the merchant has chosen none of the columns that may be meant. */
export const fieldsLeftOpen = (mappings: readonly ColumnMapping[]): string[] =>
  mappings.flatMap(({ label, sourceField, candidates, invoiced }) => {
    const columns = candidates ?? (invoiced ? [invoiced] : [])
    return sourceField || columns.length === 0 ? [] : `${label} ("${columns.join('", "')}")`
  })

/** The columns with texts that go nowhere. Those that are joined to the names of sizes count as used. */
export function unusedColumns(
  file: ImportFile,
  mappings: readonly ColumnMapping[],
  customFields: readonly CustomFieldDefinition[],
): string[] {
  const used = new Set(mappings.flatMap(({ sourceField = '' }) => [sourceField, ...sourceField.split(' / ')]))
  const joined = [...attributeColumns(file, ownFieldsOf(customFields)), ...saleDatesOf(file).columns]
  return file.headers.filter(
    (header, column) =>
      header &&
      !used.has(header) &&
      !joined.includes(column) &&
      !isOptionInFile(header) &&
      !/^ image \d+ $/.test(headerWords(header)) &&
      file.rows.some((cells) => cells[column]?.trim()),
  )
}

export function changeMapping(
  mappings: readonly ColumnMapping[],
  target: ImportTarget,
  header: string,
  file: ImportFile,
): ColumnMapping[] {
  return mappings.map((mapping) =>
    mapping.targetField === target
      ? {
          ...mapping,
          sourceField: header,
          sampleValue: header ? sampleValueFor(header, file) : undefined,
          isGuess: false,
        }
      : mapping,
  )
}

/** What goods are told apart by, and where an import keeps the merchant's choice of it. */
const CHOSEN_NAMES: Partial<Record<ImportTarget, 'nameHeader' | 'sizeHeader'>> = {
  name: 'nameHeader',
  variant_name: 'sizeHeader',
}

/**
 * The file and its mapping once the merchant has chosen a column. If it has the names of products or of their sizes, these
 * are grouped anew, from the rows as they were `read`.
 */
export function chooseColumn(
  file: ImportFile,
  read: Pick<ImportFile, 'headers' | 'rows' | 'rowNumbers'>,
  mappings: readonly ColumnMapping[],
  [target, header]: [ImportTarget, string],
  customFields: readonly CustomFieldDefinition[],
): { file: ImportFile; mappings: ColumnMapping[] } {
  const choice = CHOSEN_NAMES[target]
  if (!choice) return { file, mappings: changeMapping(mappings, target, header, file) }
  const grouped = completeExport({ ...file, ...read, [choice]: header }, ownFieldsOf(customFields))
  const proposals = buildInitialMappings(grouped, customFields)
  const isOpen = ({ targetField, sourceField }: ColumnMapping) =>
    (targetField === 'product_group' || targetField === 'variant_name') &&
    !(sourceField && grouped.headers.includes(sourceField))
  const completed = mappings.map((mapping, index) => {
    const proposal = proposals[index] ?? mapping
    // Names would replace what shoppers read about the product.
    const isOfNames =
      target === 'name' &&
      mapping.targetField === 'description' &&
      [header, file.nameHeader].includes(mapping.sourceField || proposal.sourceField)
    return isOfNames || isOpen(mapping) ? proposal : mapping
  })
  const chosen = changeMapping(completed, target, header, grouped)
  const { sizeHeader } = grouped
  const joined = grouped.headers.find(
    (one) => one.startsWith(`${sizeHeader} / `) && !read.headers.includes(one),
  )
  return {
    file: grouped,
    mappings: sizeHeader ? changeMapping(chosen, 'variant_name', joined ?? sizeHeader, grouped) : chosen,
  }
}

const currenciesIn = (texts: readonly string[]) => texts.flatMap((text) => currencyNamedIn(text) ?? [])

const MONEY_FIELDS = new Set<ImportTarget>(['price', 'cost_price', 'online_price', 'online_sale_price'])

/** What the chosen columns would lose, by field. */
export function mappingWarnings(
  file: ImportFile,
  mappings: readonly ColumnMapping[],
  storeCurrency: string,
): ReadonlyMap<ImportTarget, string> {
  const warnings = new Map<ImportTarget, string>()
  const columns = new Map(
    mappings.map(({ targetField, sourceField }) => [
      targetField,
      sourceField ? file.headers.indexOf(sourceField) : -1,
    ]),
  )
  const cellOf = (cells: readonly string[], target: ImportTarget) =>
    cells[columns.get(target) ?? -1]?.trim() ?? ''
  const sampleTexts = (target: ImportTarget) =>
    file.rows.flatMap((cells) => cellOf(cells, target) || []).slice(0, CELLS_LOOKED_AT)

  const currencyColumn = file.headers.findIndex((header) => /^ currency( code)? $/.test(headerWords(header)))
  const fileCurrencies = currenciesIn(
    file.rows.slice(0, CELLS_LOOKED_AT).map((cells) => cells[currencyColumn] ?? ''),
  )

  for (const { targetField, sourceField, dataType } of mappings) {
    if (!sourceField || dataType !== 'number') continue
    const texts = sampleTexts(targetField)
    if (texts.length > 0 && texts.every((text) => Number.isNaN(parseLooseNumber(text))))
      warnings.set(targetField, 'This column holds no numbers.')
    if (!MONEY_FIELDS.has(targetField)) continue
    if (texts.length > 0 && texts.every(isPercentage))
      warnings.set(targetField, 'These are percentages, and no amounts of money.')
    const ownCurrencies = currenciesIn([sourceField, ...texts])
    const currencies = ownCurrencies.length > 0 ? ownCurrencies : fileCurrencies
    const foreignCurrency = currencies.find((currency) => currency !== storeCurrency)
    if (foreignCurrency) {
      warnings.set(
        targetField,
        `These amounts are in ${foreignCurrency}. They would be taken for ${storeCurrency}, and not converted.`,
      )
    }
  }
  const price = mappings.find(({ targetField }) => targetField === 'price')?.sourceField ?? ''
  if (isReduced(price)) {
    warnings.set('price', 'This looks like a reduced price. It would become the normal one.')
  }
  // A supplier's "Unit price" is proposed as the selling price, and stays that once it is chosen as the cost.
  const costPrice = mappings.find(({ targetField }) => targetField === 'cost_price')
  if (price && costPrice?.sourceField === price) {
    const warning = `"${price}" is chosen as both selling price and cost price, so goods would sell for what they cost. Choose "-- Select Column --" where it isn't meant.`
    warnings.set('price', warning).set('cost_price', warning)
  }
  const skus = sampleTexts('sku')
  if (skus.length > 2 && skus.every((sku, index) => /^\d+\.?$/.test(sku) && Number(sku) === index + 1)) {
    warnings.set(
      'sku',
      'These only seem to number the lines, so your next list would mean other products by them. Choose codes that products keep, such as barcodes, or the names if there are none.',
    )
  }
  const weight = mappings.find(({ targetField }) => targetField === 'weight_grams')?.sourceField ?? ''
  if (areNoGrams(weight, sampleTexts('weight_grams'))) {
    warnings.set('weight_grams', 'These weights name no unit, and would be taken for grams.')
  }
  const pictures = sampleTexts('image')
  if (pictures.length > 0 && pictures.every((cell) => pictureAddressesIn(cell).length === 0)) {
    warnings.set('image', 'This column holds no web addresses, so the pictures would be left out.')
  }
  const sizes = file.rows
    .filter((cells) => cellOf(cells, 'product_group') && cellOf(cells, 'sku'))
    .map((cells) => plain(`${cellOf(cells, 'product_group')}\n${cellOf(cells, 'variant_name')}`))
  const repeatedCount = sizes.length - new Set(sizes).size
  if (repeatedCount > 0) {
    warnings.set(
      'variant_name',
      columns.get('variant_name') === -1
        ? 'Products in this file have several sizes. Choose the column that names them, or shoppers can’t tell them apart.'
        : `${formatCount(repeatedCount, 'size has', 'sizes have')} the same name as another of the same product.`,
    )
  }
  return warnings
}

const orAnswer = (field: ImportTarget) => {
  if (field === 'sku') {
    return ' It can be any text that each of them keeps, such as its barcode or its name.'
  }
  return field === 'category_id' || field === 'stock' ? ' Or choose one above for all of them.' : ''
}

/** Matches a whole code only, not part of a serial number. */
const SCIENTIFIC = /(?:^|,)\s*\d+(?:\.\d*)?e[+-]\d+/i
const ROWS_LOOKED_AT = 10

function barcodeIssue(text: string): Pick<ImportIssue, 'message' | 'severity'> | null {
  if (SCIENTIFIC.test(text)) {
    return {
      severity: 'error',
      message: `BARCODE FORMAT ERROR: "${text}" is in scientific notation (Excel General format). Please format the Barcode column as NUMBER with 0 decimal places in Excel before importing.`,
    }
  }
  if (isRoundedCode(text)) {
    return {
      severity: 'error',
      message: `"${text}" has lost its last digits in a spreadsheet, so the row is left out. Take the barcodes from the original file, or map no column to Barcode.`,
    }
  }
  if (!text.includes('.') || /e/i.test(text)) return null
  return {
    severity: 'warning',
    message: `BARCODE FORMAT WARNING: "${text}" contains decimals. Barcodes should be whole numbers only. Decimals will be removed during import.`,
  }
}

/**
 * What is wrong with a mapping and with the first rows under it. Rows of products that the store has already, told by
 * `isKnownSku`, may leave their cost out, and a file of nothing else whole columns: they keep what they have.
 */
export function validateMapping(
  file: ImportFile,
  mappings: readonly ColumnMapping[],
  isKnownSku: (sku: string, row: NamedRow) => boolean = () => false,
): ImportIssue[] {
  const { headers, rows } = file
  const numbers = numbersOf(file, mappings)
  const issues: ImportIssue[] = []
  const block = (field: ImportTarget, message: string) =>
    issues.push({ row: 0, field, message, severity: 'error' })
  const columnOf = (target: ImportTarget) =>
    headers.indexOf(mappings.find(({ targetField }) => targetField === target)?.sourceField || '\0')
  const [cost, sku, group] = [columnOf('cost_price'), columnOf('sku'), columnOf('product_group')]
  const textIn = (cells: readonly string[], column: number) => cells[column]?.trim() ?? ''
  const [name, size] = [columnOf('name'), columnOf('variant_name')]
  const isKnown = (cells: readonly string[]) =>
    isKnownSku(withoutNumberFormat(textIn(cells, sku)), {
      name: textIn(cells, name),
      variant_name: textIn(cells, size),
    })
  const parents = new Set(rows.map((cells) => textIn(cells, group)))
  const price = columnOf('price')
  /** Only the sizes that name it are goods. */
  const isParent = (cells: readonly string[]) =>
    !textIn(cells, group) && !textIn(cells, price) && parents.has(textIn(cells, sku))
  // Headings and totals between the goods have none, and a parent's is no product's.
  const isCoded = (cells: readonly string[]) => {
    const code = textIn(cells, sku)
    return code !== '' && !isTotal(code) && !isParent(cells) && (!isHeadingRow(cells) || isKnown(cells))
  }
  const codedCount = rows.filter(isCoded).length
  const newRows = rows.flatMap((cells, index) =>
    (codedCount > 0 && !isCoded(cells)) || isKnown(cells) ? [] : index + 1,
  )
  /** The merchant has given one answer for all rows. */
  const isAnswered = (field: ImportTarget) =>
    (field === 'category_id' && Boolean(file.category)) || (field === 'stock' && file.stock !== undefined)
  // A supplier lists more than the store sells. Barcodes tell its goods for sure, and without these nothing else gets in. The
  // store's own list may lack the category alone. In that, and once there is an answer for new goods, they are wanted.
  const isSuppliers =
    newRows.length < codedCount &&
    !isAnswered('category_id') &&
    !isAnswered('stock') &&
    (name < 0 || columnOf('stock') < 0 || (columnOf('category_id') < 0 && (price < 0 || cost < 0))) &&
    rows.every(
      (cells) =>
        !isCoded(cells) ||
        !isKnown(cells) ||
        SCANNED.test(asScanned(withoutNumberFormat(textIn(cells, sku)))),
    )
  const isUpdate = rows.length > 0 && (newRows.length === 0 || isSuppliers)
  const barcode = columnOf('barcode')
  /** The stock of goods whose units have codes of their own is the number of these. */
  const areUnitsListed =
    newRows.length > 0 &&
    newRows.every((row) => {
      const codes = textIn(rows[row - 1] ?? [], barcode)
      return codes.includes(',') || imeiIn(codes) !== undefined
    })
  const isGiven = (field: ImportTarget) => isAnswered(field) || (field === 'stock' && areUnitsListed)

  for (const { required, sourceField, targetField, label } of mappings) {
    if (!required || sourceField || isUpdate || isGiven(targetField)) continue
    block(
      targetField,
      `CRITICAL: Required field "${label}" is not mapped. This field is mandatory for all products.${orAnswer(targetField)}`,
    )
  }
  // Most likely a count or price list, which needs no more columns without them.
  if (issues.length > 0 && newRows.length < codedCount) {
    const names = newRows.slice(0, 5).map((row) => {
      const code = textIn(rows[row - 1] ?? [], sku)
      return `row ${shownRowNumber(file, row)}${code && ` (${code})`}`
    })
    const remainder = newRows.length > 5 ? ` and ${newRows.length - 5} more` : ''
    issues.unshift({
      row: 0,
      field: 'sku',
      severity: 'error',
      message: `Your store has no product with the SKU of ${names.join(', ')}${remainder}. Correct or remove these in the file and choose it again, or add what new products need.`,
    })
  }
  if (rows.length > 0 && !isUpdate) {
    for (const { required, sourceField, targetField, label } of mappings) {
      if (!required || !sourceField || isGiven(targetField)) continue
      const column = headers.indexOf(sourceField)
      if (rows.some((cells) => cells[column]?.trim())) continue
      block(
        targetField,
        `CRITICAL: "${label}" column is mapped but contains no values. Please check your CSV file.${orAnswer(targetField)}`,
      )
    }
    if (cost < 0) {
      block(
        'cost_price',
        'Cost Price is required. Map the column that holds it — every product needs a real cost price for cost of goods sold, margin and inventory valuation.',
      )
    } else {
      const rowsWithoutCost = rows.flatMap((cells, index) => {
        const text = cells[cost]?.trim()
        const isGoods = isCoded(cells) && !isKnown(cells)
        return (text && parseLooseNumber(text) !== 0) || !isGoods ? [] : shownRowNumber(file, index + 1)
      })
      if (rowsWithoutCost.length > 0) {
        const remainder = rowsWithoutCost.length > 5 ? ` and ${rowsWithoutCost.length - 5} more` : ''
        issues.push({
          row: 0,
          field: 'cost_price',
          severity: 'warning',
          message: `${rowsWithoutCost.length} products have no cost price (rows ${rowsWithoutCost.slice(0, 5).join(', ')}${remainder}) and are left out. Add a cost price for every product — it is not estimated, because a guessed figure would flow into cost of goods sold and margin as though it were real.`,
        })
      }
    }
  }

  if (numbers.unclear !== undefined && !file.decimalMark) {
    block('price', `"${numbers.unclear}" can be read in two ways. Choose above which one is meant.`)
  }

  const unclearDate = unclearSaleDate(file, mappings)
  if (unclearDate !== undefined && !file.dateOrder) {
    block('online_sale_price', `"${unclearDate}" can be read in two ways. Choose above which day is meant.`)
  }

  const groups = new Set<string>()
  for (const [index, cells] of rows.slice(0, ROWS_LOOKED_AT).entries()) {
    if (isHeadingRow(cells)) continue
    const product = cells[group]?.trim()
    const continues = product !== undefined && groups.has(product)
    if (product) groups.add(product)
    else if (isParent(cells)) groups.add(textIn(cells, sku))
    for (const { sourceField, targetField: field, required, dataType, label } of mappings) {
      if (!sourceField) continue
      const row = shownRowNumber(file, index + 1)
      const cell = cells[headers.indexOf(sourceField)] ?? ''
      const text = cell.trim()
      if (!text) {
        if (required && !continues && !isAnswered(field) && !isParent(cells)) {
          issues.push({ row, field, severity: 'warning', message: `Missing required value for "${label}"` })
        }
        continue
      }
      const isNone = text === '-' && (field === 'stock' || field === 'threshold')
      if (dataType === 'number' && !isNone && Number.isNaN(parseLooseNumber(text))) {
        issues.push({
          row,
          field,
          severity: 'warning',
          message: `Invalid number format in "${label}": "${cell}"`,
        })
      }
      const issue = field === 'barcode' ? barcodeIssue(text) : null
      if (issue) issues.push({ row, field, ...issue })
    }
  }
  return issues
}
