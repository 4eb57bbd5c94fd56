import type { ImportRow, ImportRowRecord } from '@/features/inventory/import/row-record'
import { customFieldName, type ImportTarget, isCustomTarget } from '@/features/inventory/import/target-fields'
import type { Json } from '@/foundation/database'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import type { InventoryItem } from '@/services/product-records'

/** What the catalogue holds of the rows' products beyond its own lines. */
export interface KnownDetails {
  /** By product. */
  descriptions: ReadonlyMap<string, string>
  customValues: ReadonlyMap<string, ReadonlyMap<string, Json>>
  /** Codes of single pieces, and pictures, by variant. */
  units: ReadonlyMap<string, ReadonlySet<string>>
  variantImages: ReadonlyMap<string, string>
  /** A description as it is stored. */
  clean: (html: string) => string
}

export interface PlannedRow extends ImportRow {
  /** The variant that has the row's SKU. */
  existing: InventoryItem | null
  /** What an update would write. */
  changedFields: ImportTarget[]
  /** Why the row can't be imported. */
  problem: string | null
  /** Rows that make one product, by the group's name in lower case; empty for a product of its own. */
  group: string
  /** Product-level fields count in a group's first row only. */
  leads: boolean
}

export type ConflictAction = 'skip' | 'overwrite'
export type ConflictType = 'none' | 'minor_changes' | 'major_changes'

const VARIANT_FIELDS = new Set<ImportTarget>([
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
const MAJOR_FIELDS = new Set<ImportTarget>(['price', 'stock', 'threshold'])

const plain = (text: string | null | undefined) => (text ?? '').trim().toLowerCase()

/** Rows that repeat the SKU of an earlier one, whatever its case. */
export function findDuplicateSkuRows(rows: readonly ImportRow[]): Set<number> {
  const seen = new Set<string>()
  const repeated = new Set<number>()
  for (const { number, record } of rows) {
    const sku = plain(record.sku)
    if (!sku) continue
    if (seen.has(sku)) repeated.add(number)
    seen.add(sku)
  }
  return repeated
}

/** A text for one of the store's own fields in the form in which it is kept. What doesn't fit is left to be refused. */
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

/** Codes of the row that its variant doesn't have yet. */
export function newUnits(record: ImportRowRecord, known: ReadonlySet<string> | undefined): string[] {
  const codes = record.scannedBarcodes ?? (record.barcode ? [record.barcode] : [])
  return codes.filter((code) => !known?.has(code))
}

/** Finds out what a row would change of the variant that has its SKU. Only cells that say something count. */
function differ(
  { record, leads }: Pick<PlannedRow, 'record' | 'leads'>,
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
    const stored = details.customValues.get(existing.product_id)?.get(name)
    return field !== undefined && JSON.stringify(readCustomValue(field, text)) !== JSON.stringify(stored)
  }
  switch (target) {
    case 'sku':
    case 'product_group':
      return false
    case 'stock':
      return (
        existing.tracking_mode !== 'barcode' &&
        record.tracking_mode !== 'barcode' &&
        record.stock !== existing.stock
      )
    case 'barcode':
      if (existing.tracking_mode !== 'barcode' && !record.scannedBarcodes) {
        return record.barcode !== existing.barcode
      }
      return newUnits(record, details.units.get(existing.variant_id)).length > 0
    case 'category_id':
      return record.category_id !== existing.category_id
    case 'subcategory_id':
      // One of the same name in another category is another one.
      return (
        plain(record.subcategory_id) !== plain(existing.subcategory_name) ||
        (record.category_id !== undefined && record.category_id !== existing.category_id)
      )
    case 'description': {
      const stored = details.descriptions.get(existing.product_id)?.trim() ?? ''
      const text = record.description ?? ''
      return text !== stored && details.clean(text).trim() !== stored
    }
    case 'image': {
      // Exported variants without a picture of their own show their product's.
      const own = leads ? '' : details.variantImages.get(existing.variant_id)
      return record.image !== (existing.image ?? '') && record.image !== own
    }
    case 'tags':
    case 'seo_keywords':
      return asList(record[target] ?? []) !== asList(existing[target])
    case 'is_online_enabled':
      return record.is_online_enabled !== existing.is_online_enabled
    default: {
      const stored = existing[target]
      const value = record[target]
      return typeof value === 'number'
        ? value !== stored
        : String(value ?? '') !== String(stored ?? '').trim()
    }
  }
}

export function conflictTypeOf({ existing, changedFields }: PlannedRow): ConflictType {
  if (!existing || changedFields.length === 0) return 'none'
  return changedFields.some((field) => MAJOR_FIELDS.has(field)) ? 'major_changes' : 'minor_changes'
}

interface Checked extends Pick<PlannedRow, 'record' | 'unreadable' | 'existing' | 'changedFields'> {
  isDuplicate: boolean
  isCategory: (id: string) => boolean
}

/** The reason for which a row can't be imported. What the store has already may keep what the row leaves empty. */
export function problemOf(row: Checked): string | null {
  const { record, unreadable, existing, changedFields, isDuplicate, isCategory } = row
  if (isDuplicate) return 'Duplicate SKU within this file'
  const counts = (field: ImportTarget) => !existing || changedFields.includes(field)
  const missing: string[] = []
  if (!existing && !record.name) missing.push('name')
  if (!record.sku) missing.push('SKU')
  for (const [field, label] of [
    ['price', 'price'],
    ['cost_price', 'cost price'],
  ] as const) {
    const amount = record[field] ?? 0
    if (Number.isNaN(amount)) missing.push(`${label} (invalid number)`)
    else if (counts(field) && amount <= 0) missing.push(label)
  }
  if (!existing && !record.category_id) missing.push('category')
  missing.push(...unreadable)
  if (missing.length > 0) return `Missing/invalid required field(s): ${missing.join(', ')}`
  if (record.category_id && !isCategory(record.category_id)) {
    return `Category "${record.category_id}" does not exist — create it in your catalog first`
  }
  return null
}

/** The store's variants by their SKUs in lower case; of two that differ only in case the first. */
export const bySku = (items: readonly InventoryItem[]) =>
  new Map(items.toReversed().map((item) => [plain(item.sku), item]))

export interface Catalogue {
  items: readonly InventoryItem[]
  categories: readonly { id: string }[]
  details: KnownDetails
  customFields: readonly CustomFieldDefinition[]
}

/** Holds the rows of a file against the catalogue: what each would create or change, and what is wrong with it. */
export function planImport(rows: readonly ImportRow[], catalogue: Catalogue): PlannedRow[] {
  const { items, categories, details } = catalogue
  const variants = bySku(items)
  const categoryIds = new Set(categories.map(({ id }) => id))
  const customFields = new Map(catalogue.customFields.map((field) => [field.field_name, field]))
  const duplicates = findDuplicateSkuRows(rows)
  const groups = new Set<string>()
  return rows.map((row) => {
    const { record, given } = row
    const group = plain(record.product_group)
    const leads = !group || !groups.has(group)
    groups.add(group)
    const existing = variants.get(plain(record.sku)) ?? null
    const changedFields = existing
      ? [...given].filter((target) => differ({ record, leads }, existing, target, details, customFields))
      : []
    const checked = { ...row, existing, changedFields }
    const problem = problemOf({
      ...checked,
      isDuplicate: duplicates.has(row.number),
      isCategory: (id) => categoryIds.has(id),
    })
    return { ...checked, problem, group, leads }
  })
}

/** The rows about which the merchant decides: the store has their SKUs with other values. */
export const conflictsOf = (rows: readonly PlannedRow[]) =>
  rows.filter((row) => !row.problem && conflictTypeOf(row) !== 'none')

/** Small changes are taken over unless the merchant objects; prices and stock only when the merchant says so. */
export const defaultAction = (row: PlannedRow): ConflictAction =>
  conflictTypeOf(row) === 'minor_changes' ? 'overwrite' : 'skip'

export type Fate = 'create' | 'update' | 'fail' | 'skip' | 'unchanged'

/** `undecided` is for rows about which the merchant was not asked. */
export function fateOf(
  row: PlannedRow,
  actions: ReadonlyMap<number, ConflictAction>,
  undecided: ConflictAction = 'skip',
): Fate {
  if (row.problem) return 'fail'
  if (!row.existing) return 'create'
  if (row.changedFields.length === 0) return 'unchanged'
  return (actions.get(row.number) ?? undecided) === 'overwrite' ? 'update' : 'skip'
}

export interface ImportSummary {
  total: number
  selected: number
  willImport: number
  updates: number
  willFail: number
  unchanged: number
  /** Not selected. */
  skipped: number
}

export function computeImportSummary(
  rows: readonly PlannedRow[],
  selection: ReadonlySet<number>,
  actions: ReadonlyMap<number, ConflictAction>,
): ImportSummary {
  const fates = { create: 0, update: 0, fail: 0, skip: 0, unchanged: 0 }
  for (const row of rows) if (selection.has(row.number)) fates[fateOf(row, actions)]++
  return {
    total: rows.length,
    selected: selection.size,
    willImport: fates.create,
    updates: fates.update,
    willFail: fates.fail,
    unchanged: fates.unchanged,
    skipped: rows.length - selection.size,
  }
}
