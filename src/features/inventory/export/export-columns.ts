/*
 * Lists the columns an inventory export can have and how each gets its cell from a row. Compact
 * tuples are turned into column objects, the usual ones first and selected by default, then the
 * further ones. Columns for custom fields are built separately from their definitions, because
 * they differ between stores. Every `value` function returns a string, number or boolean, so
 * missing data has become an empty string or a 0 before a file is written.
 */
import type { Json } from '@/foundation/backend/database'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import type { InventoryItem } from '@/services/products/product-records'

/** A catalogue row with the additional data of an export. */
export interface ExportRow extends InventoryItem {
  description?: string
  /** Custom field values, by field name. */
  custom?: ReadonlyMap<string, Json>
}

/**
 * Null is left out on purpose of the type, so each column has to decide what a missing value looks
 * like.
 */
export type ExportCell = string | number | boolean

export interface ExportColumn {
  /** The key in JSON files, and the column's identity. */
  key: string
  label: string
  description: string
  defaultOn: boolean
  /** A custom field. */
  isCustom?: boolean
  value: (row: ExportRow) => ExportCell
}

/**
 * The order of the parts matters: label and description are both strings, so the compiler would
 * not notice if they were swapped.
 */
type Column = [key: string, label: string, description: string, value: ExportColumn['value']]

/**
 * Only null turns into an empty cell. A price of 0 stays 0, which `||` would have blanked.
 */
const optional = (value: number | null) => value ?? ''

/** Selected by default. */
const USUAL: Column[] = [
  ['name', 'Product Name', 'The product title.', (row) => row.name],
  ['sku', 'SKU', 'Stock-keeping unit / product code.', (row) => row.sku],
  ['price', 'Price', 'Selling price.', (row) => row.price],
  ['cost_price', 'Cost Price', 'What the product costs you.', (row) => row.cost_price ?? 0],
  ['stock', 'Stock Quantity', 'Units currently in stock.', (row) => row.stock],
  ['threshold', 'Low Stock Threshold', 'Level at which a low-stock alert triggers.', (row) => row.threshold],
  ['category', 'Category', 'Platform category name.', (row) => row.category_name ?? ''],
  ['subcategory', 'Subcategory', 'Your subcategory name.', (row) => row.subcategory_name ?? ''],
]

/**
 * These have to be selected by the user. For a row with a product image, the variant's own picture
 * takes precedence over it. The product group is the product's id, which variants of one product
 * have in common, and it stays empty for products without variants.
 */
const FURTHER: Column[] = [
  ['description', 'Description', 'Product description text.', (row) => row.description ?? ''],
  ['brand', 'Brand', 'Product brand.', (row) => row.brand ?? ''],
  ['image', 'Image URL', 'Primary image link.', (row) => (row.image && row.variant_image) || row.image || ''],
  ['variant_name', 'Variant Name', 'Name of the variant (if any).', (row) => row.variant_name ?? ''],
  [
    'variant_attributes',
    'Variant Attributes',
    'Read-only variant options as a JSON summary.',
    (row) => (row.variant_attributes ? JSON.stringify(row.variant_attributes) : ''),
  ],
  ['barcode', 'Barcode', 'Barcode value(s).', (row) => row.barcode ?? ''],
  ['barcode_type', 'Barcode Type', 'Barcode symbology (e.g. EAN-13).', (row) => row.barcode_type ?? ''],
  [
    'product_group',
    'Product Group',
    'Groups variants of one product together.',
    (row) => (row.has_variants ? row.product_id : ''),
  ],
  ['seo_title', 'SEO Title', 'Title used for search/storefront SEO.', (row) => row.seo_title ?? ''],
  ['seo_description', 'SEO Description', 'Meta description for SEO.', (row) => row.seo_description ?? ''],
  [
    'seo_keywords',
    'SEO Keywords',
    'Comma-separated SEO keywords.',
    (row) => (row.seo_keywords ?? []).join(', '),
  ],
  [
    'is_online_enabled',
    'Online Enabled',
    'Whether the product is published to the online storefront.',
    (row) => Boolean(row.is_online_enabled),
  ],
  [
    'online_price',
    'Online Price',
    'Storefront price (if different from Price).',
    (row) => optional(row.online_price),
  ],
  [
    'online_sale_price',
    'Online Sale Price',
    'Discounted storefront price (if on sale).',
    (row) => optional(row.online_sale_price),
  ],
  [
    'gtin',
    'GTIN (UPC / EAN)',
    'Manufacturer barcode number used by Google and Meta listings.',
    (row) => row.gtin ?? '',
  ],
  [
    'condition',
    'Condition',
    'New, refurbished or used — asserted to the sales channels.',
    (row) => row.condition ?? '',
  ],
]

/**
 * Sets the same default for a whole list and keeps its order, so moving a tuple moves the column
 * in the exported files.
 */
const columnsOf = (columns: Column[], defaultOn: boolean) =>
  columns.map(
    ([key, label, description, value]): ExportColumn => ({ key, label, description, defaultOn, value }),
  )

/** Every file has its columns in this order. */
export const EXPORT_COLUMNS = [...columnsOf(USUAL, true), ...columnsOf(FURTHER, false)]

/** The initially selected columns, by key. Custom fields are not included. */
export function defaultExportFields(allOn = false): Record<string, boolean> {
  // Has an entry for each built-in column, false for those that are off. By default `sku` is true
  // and `brand` false; with `allOn` both are true.
  return Object.fromEntries(EXPORT_COLUMNS.map(({ key, defaultOn }) => [key, allOn || defaultOn]))
}

/**
 * Arrays are handled before objects because `typeof` calls both "object". So ["S", "M"] becomes
 * "S, M", while an object becomes JSON text. 0 and false pass through unchanged and do not count
 * as missing.
 */
function customCell(value: Json | undefined): ExportCell {
  if (value === null || value === undefined) return ''
  if (Array.isArray(value)) return value.join(', ')
  return typeof value === 'object' ? JSON.stringify(value) : value
}

/**
 * The prefix keeps custom fields apart from the built-in columns: a field named sku gets the key
 * `custom:sku`. The values themselves are stored under the name without the prefix.
 */
export function customColumn({ field_name, field_label }: CustomFieldDefinition): ExportColumn {
  return {
    key: `custom:${field_name}`,
    label: field_label,
    description: 'One of your own fields.',
    defaultOn: false,
    isCustom: true,
    // A row without custom data and a row lacking just this field both end up with an empty cell.
    value: ({ custom }) => customCell(custom?.get(field_name)),
  }
}
