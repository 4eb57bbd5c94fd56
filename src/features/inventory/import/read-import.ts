/*
 * Turns the rows of a file into planned rows by comparing them with what the store has. The caller
 * loads the catalogue with readStoreCatalogue and passes it to readImport, which parses the rows,
 * settles their dates, loads further details and hands everything to planImport. The details come
 * after parsing, because the parsed rows decide which queries are needed at all.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import { readInBatches } from '@/foundation/backend/in-batches'
import { unwrap } from '@/foundation/backend/unwrap'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { type CustomFieldDefinition, getCustomFieldValues } from '@/services/custom-fields'
import type { InventoryItem } from '@/services/products/product-records'
import { getDescriptions, getProducts } from '@/services/products/product-service'
import { dateOrderOf, isoDate, type SalePeriod } from '@/services/products/sale-period'
import { type Category, getAllCategories } from '@/services/taxonomy/category-service'
import { categoryFinder } from './columns/category-names'
import type { ColumnMapping } from './columns/column-mapping'
import { type ImportFile, type ImportTarget, isCustomTarget } from './columns/target-fields'
import { type PlannedRow, planImport, skuFinder } from './import-plan'
import type { KnownDetails } from './rows/row-changes'
import { type ImportRow, type RowFixes, rowReader } from './rows/row-record'

export interface Import {
  storeId: string
  file: ImportFile
  mappings: readonly ColumnMapping[]
  customFields: readonly CustomFieldDefinition[]
  /** Accepted corrections, by row. */
  fixes?: ReadonlyMap<number, RowFixes>
}

/** The store's catalogue, indexed for comparison with a file. */
export interface StoreCatalogue {
  items: InventoryItem[]
  categories: Category[]
}

/**
 * Both lists are read at once; if either read fails, the whole call does.
 */
export async function readStoreCatalogue(storeId: string): Promise<StoreCatalogue> {
  const [items, categories] = await Promise.all([getProducts(storeId), getAllCategories(storeId)])
  return { items, categories }
}

/** Loads the data that lists omit, for the rows' products and the mapped columns only. */
async function readDetails(
  { storeId }: Import,
  rows: readonly ImportRow[],
  items: readonly InventoryItem[],
): Promise<KnownDetails> {
  const findVariant = skuFinder(items)
  // The catalogue items of those rows that give the target. Rows for new products drop out, and an
  // item comes up twice if two rows match it.
  const about = (target: ImportTarget) =>
    rows.flatMap(({ record, given }) => {
      const item = given.has(target) && findVariant(record.sku, record)
      return item ? [item] : []
    })
  // Unlike about, this also counts rows whose product is not in the catalogue yet.
  const someGiven = (test: (target: ImportTarget) => boolean) =>
    rows.some(({ given }) => [...given].some(test))

  // Collects the barcodes of single units by variant, only for products tracked by barcode. The
  // ids go out in batches, each with its own cap on rows.
  const readUnits = async () => {
    const units = new Map<string, Set<string>>()
    const ids = about('barcode')
      .filter(({ tracking_mode }) => tracking_mode === 'barcode')
      .map(({ variant_id }) => variant_id)
    const rows = await readInBatches(
      ids,
      (batch) =>
        backendClient
          .from('barcode_inventory')
          .select('variant_id, barcode')
          .eq('store_id', storeId)
          .in('variant_id', batch)
          .limit(DEFAULT_QUERY_CAP),
      'Error reading unit barcodes:',
    )
    for (const { variant_id, barcode } of rows) {
      // Set.add returns the set, so this creates or extends it in one step: A and B for the same
      // variant end up as one set of two.
      units.set(variant_id, (units.get(variant_id) ?? new Set()).add(barcode))
    }
    return units
  }
  const readVariantImages = async () => {
    // The query below covers the whole store, so it is skipped unless a row gives a picture for a
    // known product.
    if (about('image').length === 0) return new Map<string, string>()
    const rows = unwrap(
      await backendClient
        .from('product_variants')
        .select('id, image')
        .eq('store_id', storeId)
        .not('image', 'is', null)
        .limit(DEFAULT_QUERY_CAP),
      'Error reading pictures of variants:',
    )
    return new Map(rows.flatMap(({ id, image }) => (image ? [[id, image] as const] : [])))
  }
  const readDeletedSkus = async () => {
    // Deleted SKUs matter only for rows without a match, so a single such row triggers the query.
    // The newest deletions come first, so a cap would cut off the oldest.
    if (rows.every(({ record }) => findVariant(record.sku, record))) return new Set<string>()
    const deleted = unwrap(
      await backendClient
        .from('product_variants')
        .select('sku')
        .eq('store_id', storeId)
        .not('deleted_at', 'is', null)
        .order('deleted_at', { ascending: false })
        .limit(DEFAULT_QUERY_CAP),
      'Error reading deleted products:',
    )
    return new Set(deleted.map(({ sku }) => sku))
  }
  const readSales = async () => {
    // Without a sale price in the file neither query runs, and the default time zone is returned.
    if (!someGiven((target) => target === 'online_sale_price')) {
      return { salePeriods: new Map<string, SalePeriod>(), timeZone: DEFAULT_STORE_TIME_ZONE }
    }
    const [periods, store] = await Promise.all([
      backendClient.rpc('sale_periods', { p_store_id: storeId }),
      backendClient.from('stores').select('timezone').eq('id', storeId).single(),
    ])
    // A time zone that is null or only spaces also falls back to the default, since trimming
    // leaves an empty string.
    return {
      salePeriods: new Map(Object.entries(unwrap(periods, 'Error reading the dates of sale prices:'))),
      timeZone: unwrap(store, 'Error reading the time zone:').timezone?.trim() || DEFAULT_STORE_TIME_ZONE,
    }
  }
  // The sanitiser is loaded only if a row gives a description; otherwise texts pass through
  // unchanged.
  const readClean = async () =>
    someGiven((target) => target === 'description')
      ? (await import('@/services/html-sanitiser')).sanitizeHtml
      : (text: string) => text

  // Has to finish before the queries start. The functions above are only defined so far and run in
  // the list below.
  await setStoreContext(storeId)
  // Names and calls are matched by position. Product ids are deduplicated, as several variants can
  // share a product.
  const [descriptions, customValues, units, variantImages, deletedSkus, sales, clean] = await Promise.all([
    getDescriptions([...new Set(about('description').map(({ product_id }) => product_id))], storeId),
    someGiven(isCustomTarget)
      ? getCustomFieldValues(storeId, 'products')
      : new Map<string, Map<string, Json>>(),
    readUnits(),
    readVariantImages(),
    readDeletedSkus(),
    readSales(),
    readClean(),
  ])
  return { descriptions, customValues, units, variantImages, deletedSkus, ...sales, clean }
}

/**
 * Writes the dates of the store's own fields as they are stored: spreadsheets save "2027-03-31" as "31/03/2027". Where
 * nothing tells the day from the month, they stay as they are, and are refused.
 */
function readDates(rows: readonly ImportRow[], customFields: readonly CustomFieldDefinition[]): void {
  for (const { field_name } of customFields.filter(({ field_type }) => field_type === 'date')) {
    // These are the rows' own objects, not copies, so the dates written below reach planImport.
    // The order of day and month is taken from all values of a field together and then applied to
    // each.
    const records = rows.flatMap(({ record: { custom } }) => (custom[field_name] ? [custom] : []))
    const { order } = dateOrderOf(records.map((custom) => custom[field_name] ?? ''))
    for (const custom of records) custom[field_name] = isoDate(custom[field_name] ?? '', order)
  }
}

interface ReadImport {
  rows: PlannedRow[]
  details: KnownDetails
}

/** Parses every row of the file and compares it with the catalogue. */
export async function readImport(request: Import, catalogue: StoreCatalogue): Promise<ReadImport> {
  const { file, mappings, customFields, fixes } = request
  const readRow = rowReader(file, mappings, categoryFinder(catalogue.categories))
  // Row numbers start at 1: the row at index 2 gets the fixes stored under 3.
  const rows = file.rows.map((_, index) => readRow(index + 1, fixes?.get(index + 1)))
  // Must precede planImport, which would otherwise get the dates as the spreadsheet wrote them.
  readDates(rows, customFields)
  const details = await readDetails(request, rows, catalogue.items)
  return { rows: planImport(rows, { ...catalogue, details, customFields }), details }
}
