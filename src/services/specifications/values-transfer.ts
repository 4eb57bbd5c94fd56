import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'
import type { SpecificationData, SpecificationStatus } from '@/services/specifications/specification-records'
import { refreshCachesAfterSpecificationWrite } from '@/services/specifications/specifications-service'
import { getSpecificationTemplate } from '@/services/specifications/template-service'

/** The first of `sku`, `variant_id` and `product_id` that isn't blank names the variant. */
export interface SpecImportRow {
  rowIndex: number
  sku?: string
  variant_id?: string
  product_id?: string
  /** An id or a name. */
  template?: string
  specification_data: SpecificationData
  original: string[]
  /** Why the row couldn't be read. Such a row is reported and not sent. */
  unreadable?: string
}

export interface SpecImportReport {
  rows_total: number
  rows_created: number
  rows_updated: number
  rows_failed: number
  errors: { row: number; sku: string; reason: string; original: string[] }[]
}

export interface SpecImport {
  rows: SpecImportRow[]
  defaultTemplateId?: string
  /** Without it stored sheets keep their status and new ones are drafts. */
  status?: SpecificationStatus
  onProgress?: (rowsDone: number) => void
}

/** A variant with its values under a template. */
export interface TemplateSeedRow {
  variantId: string
  sku: string | null
  productName: string | null
  variantName: string | null
  values: SpecificationData
}

const ROWS_PER_BATCH = 50
const ROWS_PER_PAGE = 1000

/** Reads to the end, each page starting after the last id, so that rows written meanwhile shift nothing. */
async function readAllPages<Row extends { id: string }>(
  read: (afterId: string) => Promise<Row[]>,
): Promise<Row[]> {
  const rows: Row[] = []
  for (;;) {
    const page = await read(rows.at(-1)?.id ?? '00000000-0000-0000-0000-000000000000')
    rows.push(...page)
    if (page.length < ROWS_PER_PAGE) return rows
  }
}

/** Every active variant of the template's category, by SKU, with the values that it has so far. */
export async function getTemplateSeedRows(storeId: string, templateId: string): Promise<TemplateSeedRow[]> {
  const template = await getSpecificationTemplate(storeId, templateId)
  if (!template) return []
  const variants = await readAllPages(async (afterId) =>
    unwrap(
      await backendClient
        .from('product_variants')
        .select(
          'id, name, sku, product:products!inner(name), sheets:product_specifications(specification_data)',
        )
        .match({ store_id: storeId, is_active: true })
        .is('deleted_at', null)
        .eq('product.category_id', template.category_id)
        .eq('product.is_active', true)
        .is('product.deleted_at', null)
        .eq('sheets.template_id', templateId)
        .gt('id', afterId)
        .order('id')
        .limit(ROWS_PER_PAGE),
      'Error fetching variants for seed rows:',
    ),
  )
  const { compare } = new Intl.Collator()
  return variants
    .sort((a, b) => compare(a.sku, b.sku))
    .map(({ id, name, sku, product, sheets }) => ({
      variantId: id,
      sku,
      productName: product.name,
      variantName: name,
      values: sheets[0]?.specification_data ?? {},
    }))
}

/** Every sheet of a template, newest first. Deleted variants are left out: another product may have their SKU by now. */
export async function getTemplateExportRows(storeId: string, templateId: string): Promise<TemplateSeedRow[]> {
  await setStoreContext(storeId)
  const sheets = await readAllPages(async (afterId) =>
    unwrap(
      await backendClient
        .from('product_specifications')
        .select(
          'id, variant_id, specification_data, created_at, variant:product_variants(name, sku, deleted_at, product:products(name))',
        )
        .match({ store_id: storeId, template_id: templateId })
        .gt('id', afterId)
        .order('id')
        .limit(ROWS_PER_PAGE),
      'Error fetching product specifications:',
    ),
  )
  return sheets
    .filter(({ variant }) => !variant?.deleted_at)
    .sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
    .map(({ variant_id, variant, specification_data }) => ({
      variantId: variant_id,
      sku: variant?.sku ?? null,
      productName: variant?.product?.name ?? null,
      variantName: variant?.name ?? null,
      values: specification_data,
    }))
}

/** Writes the rows in batches. A refused row goes into the report; it throws only while nothing has been written. */
export async function importSpecifications(
  storeId: string,
  { rows, defaultTemplateId, status, onProgress }: SpecImport,
): Promise<SpecImportReport> {
  const errors: SpecImportReport['errors'] = []
  const reject = ({ rowIndex, sku = '', original }: SpecImportRow, reason: string) =>
    errors.push({ row: rowIndex, sku: sku.trim(), reason, original })
  let createdCount = 0
  let updatedCount = 0

  for (const row of rows) if (row.unreadable) reject(row, row.unreadable)
  const readable = rows.filter((row) => !row.unreadable)
  for (let from = 0; from < readable.length; from += ROWS_PER_BATCH) {
    const batch = readable.slice(from, from + ROWS_PER_BATCH)
    try {
      await setStoreContext(storeId)
      const outcomes = unwrap(
        await backendClient.rpc('import_product_specifications', {
          p_store_id: storeId,
          p_rows: batch.map(({ original, rowIndex, ...row }) => row),
          p_default_template_id: defaultTemplateId,
          p_status: status,
        }),
      )
      for (const [at, row] of batch.entries()) {
        const outcome = outcomes[at] ?? { reason: 'Unknown error' }
        if ('reason' in outcome) reject(row, outcome.reason)
        else if (outcome.created) createdCount++
        else updatedCount++
      }
    } catch (error) {
      if (createdCount + updatedCount === 0) throw error
      for (const row of batch) reject(row, getErrorMessage(error, 'Unknown error'))
    }
    onProgress?.(createdCount + updatedCount + errors.length)
  }

  if (createdCount + updatedCount > 0) refreshCachesAfterSpecificationWrite(storeId)
  return {
    rows_total: rows.length,
    rows_created: createdCount,
    rows_updated: updatedCount,
    rows_failed: errors.length,
    errors: errors.sort((a, b) => a.row - b.row),
  }
}
