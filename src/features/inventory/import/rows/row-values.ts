/*
 * Turns a planned import row into display text: what a field would become, what the catalogue
 * holds now, and what the field is called. New and current values go through the same formatting
 * and treat sale prices, pictures and unit barcodes as special cases on both sides, so the two
 * texts of one field can be set side by side. A field without a value gives an empty string, and
 * the caller picks the placeholder.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import type { SalePeriod } from '@/services/products/sale-period'
import {
  customFieldName,
  IMPORT_TARGET_FIELDS,
  type ImportTarget,
  isCustomTarget,
} from '../columns/target-fields'
import type { PlannedRow } from '../import-plan'
import { type KnownDetails, listedSale, newUnits, showsProduct, storedSale } from './row-changes'

export interface ValueWords {
  categories: readonly { id: string; name: string }[]
  customFields: readonly CustomFieldDefinition[]
  details: KnownDetails
}

/**
 * NaN comes out as the text 'NaN', which the preview table looks for so that it can show the
 * cell's own text instead.
 */
const formatValue = (value: unknown): string => {
  if (Array.isArray(value)) return value.join(', ')
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return value === null || value === undefined ? '' : String(value)
}

const saleText = ({ price, from, until }: Partial<SalePeriod>, { timeZone }: KnownDetails): string =>
  [
    price || '',
    from ? `from ${formatStoreDate(from, timeZone)}` : '',
    // The end is the midnight after the last day.
    until ? `until ${formatStoreDate(until - 1, timeZone)}` : '',
  ]
    .filter(Boolean)
    .join(' ')

/** A row's display value for a field; empty if it has none. */
export function newValue(
  { record, leads, existing }: PlannedRow,
  target: ImportTarget,
  { categories, details }: ValueWords,
): string {
  if (isCustomTarget(target)) return record.custom[customFieldName(target)] ?? ''
  if (target === 'category_id') {
    return categories.find(({ id }) => id === record.category_id)?.name ?? record.category_id ?? ''
  }
  if (target === 'image' && leads && record.product_image) return record.product_image
  // A sale price of 0 or null skips this and reaches the last line, so 0 shows as '0' and null as
  // empty.
  if (target === 'online_sale_price' && record.online_sale_price) {
    return saleText({ ...listedSale(record, details), price: record.online_sale_price }, details)
  }
  // For a variant counted by units, the stored codes stay and the new ones follow: stored A and B
  // with C new gives 'A, B, C'.
  if (target === 'barcode' && existing?.tracking_mode === 'barcode') {
    const units = details.units.get(existing.variant_id)
    return [...(units ?? []), ...newUnits(record, units)].join(', ')
  }
  if (target === 'barcode') return record.scannedBarcodes?.join(', ') ?? record.barcode ?? ''
  // Units are counted by their codes.
  if (target === 'stock' && existing?.tracking_mode !== 'barcode' && record.scannedBarcodes)
    return String(record.scannedBarcodes.length)
  return formatValue(record[target])
}

/** The field's current value in the catalogue. */
export function currentValue(
  { existing, leads, record }: PlannedRow,
  target: ImportTarget,
  { details }: ValueWords,
): string {
  if (!existing || target === 'product_group') return ''
  if (isCustomTarget(target)) {
    return formatValue(details.customValues.get(existing.product_id)?.get(customFieldName(target)))
  }
  if (target === 'description') return details.descriptions.get(existing.product_id) ?? ''
  if (target === 'online_sale_price') return saleText(storedSale(existing, details), details)
  if (target === 'category_id') return existing.category_name ?? ''
  if (target === 'subcategory_id') return existing.subcategory_name ?? ''
  // Where the product doesn't show this row's picture, the variant's own picture is the current
  // one; otherwise the last line reads existing.image.
  if (target === 'image' && !showsProduct({ record, leads }, existing, details))
    return details.variantImages.get(existing.variant_id) ?? ''
  if (target === 'barcode' && existing.tracking_mode === 'barcode') {
    return [...(details.units.get(existing.variant_id) ?? [])].join(', ')
  }
  return formatValue(existing[target])
}

export function targetLabel(target: ImportTarget, { customFields }: ValueWords): string {
  if (isCustomTarget(target)) {
    const name = customFieldName(target)
    // A custom field without a definition falls back to its bare name.
    return customFields.find(({ field_name }) => field_name === name)?.field_label ?? name
  }
  return IMPORT_TARGET_FIELDS.find(({ key }) => key === target)?.label ?? target
}
