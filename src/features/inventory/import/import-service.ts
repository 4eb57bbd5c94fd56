import { isUnanswered, normalizeBackendError } from '@/foundation/backend/backend-errors'
import { writeInBatches } from '@/foundation/backend/in-batches'
import { customFieldErrorText } from '@/services/custom-fields'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import {
  nextProductRows,
  type ProductRow,
  type ProductRowAnswer,
  writeProductRows,
} from '@/services/products/product-rows'
import type { SaveTracker } from '@/services/products/product-saves'
import { ensureCategoriesActive } from '@/services/taxonomy/category-service'
import type { StoredTexts } from '../assist/product-texts'
import { reasonOf } from '../failure-reason'
import { type NamedSubcategory, subcategoriesByName, subcategoryKey } from '../subcategories-by-name'
import { explainImportError, failureOf, type ImportFailure } from './import-errors'
import { asPreviewed, type ConflictAction, fateOf, keepsStock, type PlannedRow } from './import-plan'
import { type Import, readImport, readStoreCatalogue } from './read-import'
import type { KnownDetails } from './rows/row-changes'
import { toProductRow } from './rows/to-product-row'

export interface ImportedProductRef {
  productId: string
  name: string
  description: string | null
  category: string | null
  categoryId: string | null
  subcategory: string | null
  brand: string | null
  stored: StoredTexts
}

export interface ImportRun extends Import {
  /** The numbers of the rows to import. */
  wanted: ReadonlySet<number>
  /** Every row as previewed. */
  previewed: readonly PlannedRow[]
  actions: ReadonlyMap<number, ConflictAction>
  undecided?: ConflictAction
  /** The products created for the file's groups so far; this run adds its own. */
  groups: Map<string, string>
  /** Shared by a run and its continuations. */
  saves: SaveTracker<PlannedRow[]>
  onProgress: (done: number, total: number) => void
}

export interface ImportOutcome {
  imported: number
  skipped: number
  /** The numbers of the rows that the backend accepted or rejected. */
  answered: Set<number>
  failures: ImportFailure[]
  /** Values that could not be taken over, such as of custom fields; their products were imported. */
  refusals: ImportFailure[]
  created: ImportedProductRef[]
  categoriesReactivated: number
  subcategoriesCreated: number
  subcategoriesReactivated: number
}

/** The subcategory that a row names, in the row's own category or in that of the product it changes. */
function namedSubcategory({ record, existing, changedFields }: PlannedRow): NamedSubcategory[] {
  const category_id = record.category_id || existing?.category_id
  // Also for a group's later rows: the next one creates the product if the first fails.
  const counts = !existing || changedFields.includes('subcategory_id')
  return record.subcategory_id && category_id && counts ? [{ name: record.subcategory_id, category_id }] : []
}

/** Creates the categories and subcategories that the rows name; returns what is written for each of them. */
async function prepareRows(
  rows: readonly PlannedRow[],
  details: KnownDetails,
  { storeId, groups, customFields }: ImportRun,
  outcome: ImportOutcome,
): Promise<(row: PlannedRow) => ProductRow> {
  outcome.categoriesReactivated = await ensureCategoriesActive(
    rows.map(({ record }) => record.category_id),
    storeId,
  )
  const subcategories = await subcategoriesByName(
    rows.flatMap(namedSubcategory),
    'Auto-created during import',
    storeId,
  )
  outcome.subcategoriesCreated = subcategories.created
  outcome.subcategoriesReactivated = subcategories.reactivated
  return (row) =>
    toProductRow(row, {
      details,
      customFields,
      groupProductId: row.group ? groups.get(row.group) : undefined,
      subcategoryId:
        namedSubcategory(row).map((one) => subcategories.ids.get(subcategoryKey(one)) ?? null)[0] ?? null,
    })
}

const NO_PRODUCT = 'The product of this picture was not imported'

/** What the report says of goods that are there although the file has less than none. */
const keptStock = (row: PlannedRow) =>
  keepsStock(row) && row.existing?.stock
    ? [failureOf(row, `The stock stays at ${row.existing.stock}, as the file has less than 0`)]
    : []

interface Tally {
  groups: Map<string, string>
  categoryNames: ReadonlyMap<string, string>
  outcome: ImportOutcome
}

/** Notes in the outcome what became of the rows that were sent. */
function countAnswers(
  batch: readonly PlannedRow[],
  answers: readonly ProductRowAnswer[],
  { groups, categoryNames, outcome }: Tally,
): void {
  for (const [index, answer] of answers.entries()) {
    const row = batch[index]
    if (!row) continue
    outcome.answered.add(row.number)
    if (answer.error) {
      console.error(`[import] row ${row.number} (${row.record.sku}) failed:`, answer.error)
      const reason =
        row.role === 'picture' ? NO_PRODUCT : explainImportError(answer.error, row.record.sku ?? '')
      outcome.failures.push(failureOf(row, reason))
      continue
    }
    if (row.role === 'picture') continue
    outcome.imported++
    outcome.refusals.push(
      ...keptStock(row),
      ...answer.refusedFields.map((reason) => failureOf(row, customFieldErrorText(reason))),
    )
    const hasProduct = row.group && groups.has(row.group)
    if (row.group && !hasProduct) groups.set(row.group, answer.productId)
    if (!row.existing && !hasProduct) outcome.created.push(refOf(row, answer.productId, categoryNames))
  }
}

/** The rows to send. The outcome notes the others as skipped or failed. */
function rowsToWrite(
  rows: readonly PlannedRow[],
  { wanted, actions, undecided, groups, fixes }: ImportRun,
  productIds: ReadonlySet<string>,
  outcome: ImportOutcome,
): PlannedRow[] {
  const toWrite: PlannedRow[] = []
  /** What becomes of the products that pictures further down belong to. */
  const groupFates = new Map<string, 'kept' | 'failed' | 'skipped'>()
  for (const row of rows) {
    if (outcome.answered.has(row.number)) continue
    const fate = wanted.has(row.number) ? fateOf(row, actions, undecided) : 'skip'
    if (fate === 'details') continue
    if (row.role === 'picture' && !row.problem) {
      const product = groupFates.get(row.group)
      // With a product that is mended, the pictures come that failed because of it.
      if (product === 'kept' && (fate === 'picture' || fixes)) toWrite.push(row)
      else if (product === 'failed' && fate === 'picture') outcome.failures.push(failureOf(row, NO_PRODUCT))
      else outcome.skipped++
      continue
    }
    if (groupFates.get(row.group) !== 'kept') {
      groupFates.set(row.group, fate === 'fail' ? 'failed' : fate === 'skip' ? 'skipped' : 'kept')
    }
    if (row.problem && fate === 'fail') outcome.failures.push(failureOf(row, row.problem))
    else if (fate === 'create' || fate === 'update') toWrite.push(row)
    else {
      outcome.skipped++
      if (fate === 'unchanged') outcome.refusals.push(...keptStock(row))
    }
    // Exports and error reports name a group by the id of its product.
    const product = row.existing?.product_id ?? (productIds.has(row.group) ? row.group : undefined)
    if (row.group && product && !groups.has(row.group)) groups.set(row.group, product)
  }
  return toWrite
}

/**
 * Imports the wanted rows. The catalogue is read again first, so that rows which are there already, from a run that was
 * left half done or from somebody else's work, are not written twice.
 */
export async function runImport(run: ImportRun): Promise<ImportOutcome> {
  const { storeId, groups, saves, onProgress } = run
  const catalogue = await readStoreCatalogue(storeId)
  const { rows: plannedRows, details } = await readImport(run, catalogue)
  const rows = plannedRows.map((row, index) =>
    asPreviewed(row, run.previewed[index] ?? row, run.fixes?.get(row.number)),
  )

  const outcome: ImportOutcome = {
    imported: 0,
    skipped: 0,
    answered: new Set(),
    failures: [],
    refusals: [],
    created: [],
    categoriesReactivated: 0,
    subcategoriesCreated: 0,
    subcategoriesReactivated: 0,
  }
  const categoryNames = new Map(catalogue.categories.map(({ id, name }) => [id, name]))
  const count = (batch: readonly PlannedRow[], answers: readonly ProductRowAnswer[]) =>
    countAnswers(batch, answers, { groups, categoryNames, outcome })
  // Rows that were written although the response was lost are done, even if stock was sold since.
  for (const { sent, answers } of await saves.settle(storeId)) count(sent, answers)

  const toWrite = rowsToWrite(
    rows,
    run,
    new Set(catalogue.items.map(({ product_id }) => product_id)),
    outcome,
  )

  let confirmedCount = 0
  let hasBegun = outcome.answered.size > 0
  try {
    const rowOf = await prepareRows(toWrite, details, run, outcome)
    hasBegun = true
    await writeInBatches(
      toWrite,
      (start) => nextProductRows(toWrite, start, rowOf),
      async (batch) => {
        onProgress(confirmedCount, toWrite.length)
        const write = (key: string) => writeProductRows(batch.map(rowOf), storeId, key, { isImport: true })
        count(batch, await saves.send(batch, write))
        confirmedCount += batch.length
      },
    )
  } catch (error) {
    if (!hasBegun) throw error
    // What the server gives as the reason, such as a full disk, tells whether going on can help.
    const isRefused = normalizeBackendError(error).code && !isUnanswered(error)
    const reason = isRefused
      ? reasonOf(error)
      : 'Not imported yet: the import stopped before this row was confirmed.'
    for (const row of toWrite.slice(confirmedCount))
      outcome.failures.push({ ...failureOf(row, reason), interrupted: true })
  }
  await refreshProductCatalog(storeId)
  for (const list of [outcome.failures, outcome.refusals]) list.sort((one, other) => one.row - other.row)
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
    stored: {
      seo_title: record.seo_title,
      seo_description: record.seo_description,
      seo_keywords: record.seo_keywords?.join(', '),
      description: record.description,
    },
  }
}
