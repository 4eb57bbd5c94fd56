import type { DecimalMark } from '@/services/products/files/loose-number'
import type { DateOrder } from '@/services/products/sale-period'

export type ImportDataType = 'string' | 'number' | 'boolean'

interface TargetField {
  key: string
  label: string
  dataType: ImportDataType
  required?: boolean
}

/** The product fields that a file's columns can fill, in the order in which they are shown. */
export const IMPORT_TARGET_FIELDS = [
  { key: 'name', label: 'Product Name', dataType: 'string', required: true },
  { key: 'sku', label: 'SKU', dataType: 'string', required: true },
  { key: 'category_id', label: 'Category', dataType: 'string', required: true },
  { key: 'price', label: 'Price', dataType: 'number', required: true },
  { key: 'cost_price', label: 'Cost Price', dataType: 'number', required: true },
  { key: 'stock', label: 'Stock Quantity', dataType: 'number', required: true },
  { key: 'threshold', label: 'Low Stock Threshold', dataType: 'number' },
  { key: 'subcategory_id', label: 'Subcategory', dataType: 'string' },
  { key: 'description', label: 'Description', dataType: 'string' },
  { key: 'brand', label: 'Brand', dataType: 'string' },
  { key: 'image', label: 'Image URL', dataType: 'string' },
  { key: 'barcode', label: 'Barcode', dataType: 'string' },
  { key: 'barcode_type', label: 'Barcode Type', dataType: 'string' },
  { key: 'product_group', label: 'Product Group', dataType: 'string' },
  { key: 'variant_name', label: 'Variant Name', dataType: 'string' },
  { key: 'seo_title', label: 'SEO Title', dataType: 'string' },
  { key: 'seo_description', label: 'SEO Description', dataType: 'string' },
  { key: 'seo_keywords', label: 'SEO Keywords', dataType: 'string' },
  { key: 'is_online_enabled', label: 'Online Enabled', dataType: 'boolean' },
  { key: 'online_price', label: 'Online Price', dataType: 'number' },
  { key: 'online_sale_price', label: 'Online Sale Price', dataType: 'number' },
  { key: 'gtin', label: 'GTIN (UPC / EAN)', dataType: 'string' },
  { key: 'condition', label: 'Condition', dataType: 'string' },
  { key: 'mpn', label: 'MPN (Manufacturer Part Number)', dataType: 'string' },
  { key: 'weight_grams', label: 'Weight (grams)', dataType: 'number' },
  { key: 'dimensions_cm', label: 'Dimensions (cm)', dataType: 'string' },
  { key: 'google_product_category', label: 'Google Product Category', dataType: 'string' },
  { key: 'meta_product_category', label: 'Meta Product Category', dataType: 'string' },
  { key: 'tags', label: 'Tags', dataType: 'string' },
] as const satisfies readonly TargetField[]

export type ImportField = (typeof IMPORT_TARGET_FIELDS)[number]['key']

/** A custom field. */
export type CustomTarget = `custom:${string}`
export type ImportTarget = ImportField | CustomTarget

type NumberField = Extract<(typeof IMPORT_TARGET_FIELDS)[number], { dataType: 'number' }>['key']
const NUMBER_FIELDS = IMPORT_TARGET_FIELDS.flatMap(({ key, dataType }) => (dataType === 'number' ? key : []))

export const isNumberField = (target: ImportTarget): target is NumberField =>
  NUMBER_FIELDS.some((key) => key === target)
export const isCustomTarget = (target: ImportTarget): target is CustomTarget => target.startsWith('custom:')
export const customFieldName = (target: CustomTarget) => target.slice('custom:'.length)

/** What tells a row's product where its code may be of several. */
export interface NamedRow {
  name?: string
  variant_name?: string
}

/** An uploaded file. Inside the import, row 1 is the first below the headers; people are told its `rowNumbers`. */
export interface ImportFile {
  headers: string[]
  rows: string[][]
  filename: string
  /** Where a spreadsheet shows each of the rows. */
  rowNumbers?: number[]
  /** The rows that have the codes of several phones, each of which had its own. */
  joinedRows?: ReadonlySet<number>
  /** The columns chosen for the names of products and of their sizes, by which these are grouped. */
  nameHeader?: string
  sizeHeader?: string
  /** What stands between its columns, where it isn't a comma. */
  delimiter?: string
  /** As the merchant has answered, where the numbers don't tell. */
  decimalMark?: DecimalMark
  /** The same for the dates of sale prices. */
  dateOrder?: DateOrder
  /** The category, by its id, of new products for which the file names none that the store has. */
  category?: string
  /** The stock of new products that the file doesn't count. */
  stock?: number
}

/** Where the merchant's spreadsheet shows a row. */
export const shownRowNumber = ({ rowNumbers }: ImportFile, row: number) => rowNumbers?.[row - 1] ?? row + 1

/** Lists kept by hand have headings between the goods, such as "DRINKS", with nothing beside them. */
export const isHeadingRow = (cells: readonly string[]) => cells.filter((cell) => cell.trim()).length === 1
