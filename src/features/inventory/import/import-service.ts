import { type CategoryFinder, categoryFinder } from '@/features/inventory/import/category-names'
import type { ColumnMapping } from '@/features/inventory/import/column-mapping'
import { explainImportError, failureOf, type ImportFailure } from '@/features/inventory/import/import-errors'
import {
  bySku,
  type ConflictAction,
  fateOf,
  type KnownDetails,
  type PlannedRow,
  planImport,
} from '@/features/inventory/import/import-plan'
import { toProductRow } from '@/features/inventory/import/product-rows'
import { type ImportRow, type RowFixes, rowReader } from '@/features/inventory/import/row-record'
import { type ImportFile, type ImportTarget, isCustomTarget } from '@/features/inventory/import/target-fields'
import {
  type NamedSubcategory,
  subcategoriesByName,
  subcategoryKey,
} from '@/features/inventory/subcategories-by-name'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend-client'
import { explainBackendError } from '@/foundation/backend-errors'
import type { Json } from '@/foundation/database'
import { answerOf } from '@/services/answers'
import { type Category, ensureCategoriesActive, getAllCategories } from '@/services/category-service'
import {
  type CustomFieldDefinition,
  customFieldErrorText,
  getCustomFieldValues,
} from '@/services/custom-fields'
import { refreshProductCatalog } from '@/services/product-catalog'
import type { InventoryItem } from '@/services/product-records'
import {
  PRODUCT_ROWS_AT_ONCE,
  type ProductRow,
  type ProductRowAnswer,
  writeProductRows,
} from '@/services/product-rows'
import { getDescriptions, getProducts } from '@/services/product-service'

export interface Import {
  storeId: string
  file: ImportFile
  mappings: readonly ColumnMapping[]
  customFields: readonly CustomFieldDefinition[]
  /** Accepted corrections, by row. */
  fixes?: ReadonlyMap<number, RowFixes>
}

/** The store's catalogue, as a file is held against it. */
export interface StoreCatalogue {
  items: InventoryItem[]
  categories: Category[]
}

export async function readStoreCatalogue(storeId: string): Promise<StoreCatalogue> {
  const [items, categories] = await Promise.all([getProducts(storeId), getAllCategories(storeId)])
  return { items, categories }
}

const IDS_AT_ONCE = 200

/** Reads what lists leave out, for the products that the rows are about and the columns that are mapped. */
async function readDetails(
  { storeId }: Import,
  rows: readonly ImportRow[],
  items: readonly InventoryItem[],
): Promise<KnownDetails> {
  const variants = bySku(items)
  const about = (target: ImportTarget) =>
    rows.flatMap(({ record, given }) => {
      const item = given.has(target) && variants.get((record.sku ?? '').toLowerCase())
      return item ? [item] : []
    })
  const someGiven = (test: (target: ImportTarget) => boolean) =>
    rows.some(({ given }) => [...given].some(test))

  const readUnits = async () => {
    const units = new Map<string, Set<string>>()
    const ids = about('barcode')
      .filter(({ tracking_mode }) => tracking_mode === 'barcode')
      .map(({ variant_id }) => variant_id)
    for (let start = 0; start < ids.length; start += IDS_AT_ONCE) {
      const found = answerOf(
        await backendClient
          .from('barcode_inventory')
          .select('variant_id, barcode')
          .eq('store_id', storeId)
          .in('variant_id', ids.slice(start, start + IDS_AT_ONCE))
          .limit(DEFAULT_QUERY_CAP),
        'Error reading unit barcodes:',
      )
      for (const { variant_id, barcode } of found) {
        units.set(variant_id, (units.get(variant_id) ?? new Set()).add(barcode))
      }
    }
    return units
  }
  const readVariantImages = async () => {
    if (!someGiven((target) => target === 'product_group') || about('image').length === 0) {
      return new Map<string, string>()
    }
    const found = answerOf(
      await backendClient
        .from('product_variants')
        .select('id, image')
        .eq('store_id', storeId)
        .not('image', 'is', null)
        .limit(DEFAULT_QUERY_CAP),
      'Error reading pictures of variants:',
    )
    return new Map(found.flatMap(({ id, image }) => (image ? [[id, image] as const] : [])))
  }
  const readClean = async () =>
    someGiven((target) => target === 'description')
      ? (await import('@/services/html-sanitiser')).sanitizeHtml
      : (text: string) => text

  await setStoreContext(storeId)
  const [descriptions, customValues, units, variantImages, clean] = await Promise.all([
    getDescriptions([...new Set(about('description').map(({ product_id }) => product_id))], storeId),
    someGiven(isCustomTarget)
      ? getCustomFieldValues(storeId, 'products')
      : new Map<string, Map<string, Json>>(),
    readUnits(),
    readVariantImages(),
    readClean(),
  ])
  return { descriptions, customValues, units, variantImages, clean }
}

export interface ReadImport {
  rows: PlannedRow[]
  details: KnownDetails
  finder: CategoryFinder
}

/** Reads every row of the file and holds it against the catalogue. */
export async function readImport(wanted: Import, catalogue: StoreCatalogue): Promise<ReadImport> {
  const { file, mappings, customFields, fixes } = wanted
  const finder = categoryFinder(catalogue.categories)
  const read = rowReader(file, mappings, finder)
  const rows = file.rows.map((_, index) => read(index + 1, fixes?.get(index + 1)))
  const details = await readDetails(wanted, rows, catalogue.items)
  return { rows: planImport(rows, { ...catalogue, details, customFields }), details, finder }
}

export interface ImportedProductRef {
  productId: string
  name: string
  description: string | null
  category: string | null
  categoryId: string | null
  subcategory: string | null
  brand: string | null
}

export interface ImportRun extends Import {
  /** The numbers of the rows to import. */
  wanted: ReadonlySet<number>
  actions: ReadonlyMap<number, ConflictAction>
  undecided?: ConflictAction
  /** Products that earlier runs made of the file's groups; those of this run are added. */
  groups: Map<string, string>
  onProgress: (done: number, total: number) => void
}

export interface ImportOutcome {
  imported: number
  skipped: number
  failures: ImportFailure[]
  /** Values of the store's own fields that were refused; their products are imported. */
  refusals: ImportFailure[]
  created: ImportedProductRef[]
  categoriesReactivated: number
  subcategoriesCreated: number
  subcategoriesReactivated: number
}

/** The subcategory that a row names, in the row's own category or in that of the product it changes. */
function namedSubcategory({ record, existing, changedFields, leads }: PlannedRow): NamedSubcategory[] {
  const category_id = record.category_id || existing?.category_id
  const counts = leads && (!existing || changedFields.includes('subcategory_id'))
  return record.subcategory_id && category_id && counts ? [{ name: record.subcategory_id, category_id }] : []
}

/**
 * Imports the wanted rows. The catalogue is read again first, so that rows which are there already, from a run that was
 * left half done or from somebody else's work, are not written twice.
 */
export async function runImport(run: ImportRun): Promise<ImportOutcome> {
  const { storeId, wanted, actions, undecided, groups, customFields, onProgress } = run
  const catalogue = await readStoreCatalogue(storeId)
  const { rows, details } = await readImport(run, catalogue)

  const outcome: ImportOutcome = {
    imported: 0,
    skipped: 0,
    failures: [],
    refusals: [],
    created: [],
    categoriesReactivated: 0,
    subcategoriesCreated: 0,
    subcategoriesReactivated: 0,
  }
  const toWrite: PlannedRow[] = []
  for (const row of rows) {
    const fate = wanted.has(row.number) ? fateOf(row, actions, undecided) : 'skip'
    if (row.problem && fate === 'fail') outcome.failures.push(failureOf(row, row.problem))
    else if (fate === 'create' || fate === 'update') toWrite.push(row)
    else outcome.skipped++
    if (row.group && row.existing && !groups.has(row.group)) groups.set(row.group, row.existing.product_id)
  }
  if (toWrite.length === 0) return outcome

  outcome.categoriesReactivated = await ensureCategoriesActive(
    toWrite.map(({ record }) => record.category_id),
    storeId,
  )
  const subcategories = await subcategoriesByName(
    toWrite.flatMap(namedSubcategory),
    'Auto-created during import',
    storeId,
  )
  outcome.subcategoriesCreated = subcategories.created
  outcome.subcategoriesReactivated = subcategories.reactivated

  const categoryNames = new Map(catalogue.categories.map(({ id, name }) => [id, name]))
  const rowOf = (row: PlannedRow): ProductRow =>
    toProductRow(row, {
      details,
      customFields,
      groupProductId: row.group ? groups.get(row.group) : undefined,
      subcategoryId:
        namedSubcategory(row).map((one) => subcategories.ids.get(subcategoryKey(one)) ?? null)[0] ?? null,
    })

  try {
    for (let start = 0; start < toWrite.length; start += PRODUCT_ROWS_AT_ONCE) {
      onProgress(start, toWrite.length)
      const batch = toWrite.slice(start, start + PRODUCT_ROWS_AT_ONCE)
      let answers: ProductRowAnswer[]
      try {
        answers = await writeProductRows(batch.map(rowOf), storeId)
      } catch (error) {
        const { isPermission, description } = explainBackendError(error)
        const reason = isPermission
          ? description
          : 'Not imported yet: the import stopped before this row was confirmed.'
        const left = toWrite.slice(start).map((row) => ({ ...failureOf(row, reason), interrupted: true }))
        outcome.failures.push(...left)
        break
      }
      for (const [index, answer] of answers.entries()) {
        const row = batch[index]
        if (!row) continue
        if (answer.error) {
          console.error(`[import] row ${row.number} (${row.record.sku}) failed:`, answer.error)
          outcome.failures.push(failureOf(row, explainImportError(answer.error, row.record.sku ?? '')))
          continue
        }
        outcome.imported++
        outcome.refusals.push(
          ...answer.refusedFields.map((reason) => failureOf(row, customFieldErrorText(reason))),
        )
        const joined = row.group && groups.has(row.group)
        if (row.group && !joined) groups.set(row.group, answer.productId)
        if (!row.existing && !joined) outcome.created.push(refOf(row, answer.productId, categoryNames))
      }
    }
  } finally {
    await refreshProductCatalog(storeId)
  }
  outcome.failures.sort((one, other) => one.row - other.row)
  return outcome
}

function refOf(
  { record }: PlannedRow,
  productId: string,
  categoryNames: ReadonlyMap<string, string>,
): ImportedProductRef {
  const categoryId = record.category_id ?? null
  return {
    productId,
    name: record.name ?? '',
    description: record.description || null,
    category: categoryNames.get(categoryId ?? '') ?? null,
    categoryId,
    subcategory: record.subcategory_id || null,
    brand: record.brand || null,
  }
}
