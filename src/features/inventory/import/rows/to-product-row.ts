/*
 * Translates one planned row into the record that gets written. Picture rows, new variants of a
 * known product, new products and changes to an existing variant take separate paths, and the
 * first one that fits returns. For an existing variant the full field sets are built first and
 * then cut down to the changed fields, so the defaults for empty cells don't overwrite stored
 * values that the row leaves alone.
 */
import { serverNow } from '@/foundation/runtime/server-clock'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import type { ProductFields, VariantChanges, VariantFields } from '@/services/products/product-records'
import type { ProductRow } from '@/services/products/product-rows'
import { readSalePeriod } from '@/services/products/sale-period'
import type { PlannedRow } from '../import-plan'
import { type KnownDetails, newUnits, readCustomValue, showsProduct, VARIANT_FIELDS } from './row-changes'
import type { ImportRowRecord } from './row-record'

function productFields(record: ImportRowRecord, subcategoryId: string | null): ProductFields {
  return {
    name: record.name ?? '',
    description: record.description || null,
    category_id: record.category_id,
    subcategory_id: subcategoryId,
    image: record.product_image || record.image || null,
    brand: record.brand || null,
    seo_title: record.seo_title,
    seo_description: record.seo_description,
    seo_keywords: record.seo_keywords,
    tags: record.tags,
    is_online_enabled: record.is_online_enabled,
    online_price: record.online_price,
    online_sale_price: record.online_sale_price,
    google_product_category: record.google_product_category,
    meta_product_category: record.meta_product_category,
  }
}

/**
 * An empty SKU, name or price gets a default here, such as 'Default' for the name. Changes to an
 * existing variant pass through pick afterwards, which drops the defaults of unchanged fields.
 */
function variantFields(record: ImportRowRecord): VariantFields {
  return {
    sku: record.sku ?? '',
    name: record.variant_name || 'Default',
    price: record.price ?? 0,
    cost_price: record.cost_price,
    stock: record.stock,
    threshold: record.threshold,
    barcode: record.barcode,
    barcode_type: record.barcode_type,
    tracking_mode: record.tracking_mode,
    scannedBarcodes: record.scannedBarcodes,
    gtin: record.gtin || null,
    mpn: record.mpn || null,
    condition: record.condition || null,
    weight_grams: record.weight_grams,
    dimensions_cm: record.dimensions_cm || null,
  }
}

function pick<Fields extends object>(fields: Fields, names: ReadonlySet<string>): Partial<Fields> {
  const pickedFields: Partial<Fields> = {}
  for (const key in fields) if (names.has(key)) pickedFields[key] = fields[key]
  return pickedFields
}

export interface RowGround {
  details: KnownDetails
  customFields: readonly CustomFieldDefinition[]
  subcategoryId: string | null
  /** The product of the row's group, where the store has it. */
  groupProductId?: string
}

/** A row's write: a new product or variant, or changes to the variant with its SKU. */
export function toProductRow(row: PlannedRow, ground: RowGround): ProductRow {
  const { record, existing, changedFields, group, leads, role } = row
  const { details, subcategoryId, groupProductId } = ground
  // A picture row writes no variant. The group goes along, as the id is undefined where the store
  // lacks the product.
  if (role === 'picture') {
    const pictures = [record.image ?? '', ...(record.pictures ?? [])]
    return { product: { id: groupProductId }, variants: [], group, pictures }
  }
  const salePeriod =
    (record.sale_period &&
      readSalePeriod(record.sale_period, { zone: details.timeZone, now: serverNow() })) ||
    undefined
  const customFields = ground.customFields.flatMap((field) => {
    const text = record.custom[field.field_name]
    // On an existing variant a custom field counts if it changed. On a new one it counts unless
    // the row joins a product of the store. Empty text writes nothing in either case.
    const counts = existing ? changedFields.includes(`custom:${field.field_name}`) : !groupProductId
    return text && counts ? [{ name: field.field_name, value: readCustomValue(field, text) }] : []
  })

  if (!existing) {
    // Without a group the variant's image stays undefined, and productFields gives the picture to
    // the product. In a group the variant carries its own picture, or null.
    const image = group ? record.image || null : undefined
    const variants = [{ ...variantFields(record), image }]
    const { pictures } = record
    if (groupProductId) return { product: { id: groupProductId }, variants, pictures }
    return {
      product: productFields(record, subcategoryId),
      variants,
      group: group || undefined,
      customFields,
      pictures,
      salePeriod,
    }
  }

  const changedTargets = new Set<string>(changedFields)
  // Among the changed targets, 'name' is the product's name and 'variant_name' the variant's. Left
  // in the fields, the variant's name would be written whenever the product's name changed.
  const { name, ...fields } = variantFields(record)
  const variant: Partial<VariantChanges> = pick(fields, changedTargets)
  if (changedTargets.has('stock')) {
    variant.stock_shown = existing.stock
    variant.raises_shown = existing.stock_raises
  }
  if (changedTargets.has('variant_name')) variant.name = name
  if (
    changedTargets.has('image') &&
    (!showsProduct(row, existing, details) || details.variantImages.has(existing.variant_id))
  )
    variant.image = record.image
  if (changedTargets.has('barcode') && (existing.tracking_mode === 'barcode' || record.scannedBarcodes)) {
    variant.tracking_mode = 'barcode'
    variant.scannedBarcodes = newUnits(record, details.units.get(existing.variant_id))
  }
  const productTargets = leads
    ? changedTargets
    : new Set(changedFields.filter((target) => !VARIANT_FIELDS.has(target)))
  const product = pick(productFields(record, subcategoryId), productTargets)
  // productFields falls back to record.image, so a changed picture that is meant for the variant
  // alone would otherwise reach the product too.
  if (!showsProduct(row, existing, details)) delete product.image
  return {
    product: { ...product, id: existing.product_id },
    variants: Object.keys(variant).length > 0 ? [{ ...variant, id: existing.variant_id }] : [],
    customFields,
    salePeriod,
  }
}
