import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import type { BarcodeType } from '@/services/products/barcode-types'
import type { ProductMedia } from '@/services/products/product-media'

export type Product = Row<'products'>
export type ProductVariant = Row<'product_variants'>
export type InventoryTracking = Pick<
  Row<'inventory_tracking'>,
  'variant_id' | 'store_id' | 'stock' | 'threshold'
>

/** A variant as lists and the till show it. Descriptions are not in it: see `getProductById` and `getDescriptions`. */
export type InventoryItem = Row<'inventory_view'> & {
  /** The unit's own code, where the row was found by one. */
  scannedBarcodes?: string[]
}

export interface VariantDetail extends ProductVariant {
  inventory: Pick<Row<'inventory_tracking'>, 'stock' | 'threshold' | 'raises'> | null
}

/** A product as its editor opens it, without retired variants. */
export interface ProductDetail extends Product {
  categories: { id: string; name: string } | null
  /** The default variant first. */
  variants: VariantDetail[]
  media: Omit<ProductMedia, 'store_id' | 'product_id' | 'file_size_bytes'>[]
}

export type TrackingMode = 'quantity' | 'barcode'
export type Condition = 'new' | 'refurbished' | 'used'

/** A product's writable fields. On update an omitted key keeps its value, and null clears it. */
export interface ProductFields {
  name: string
  /** HTML or plain text; sanitised when it is written. Given alone, it takes the place of the blocks too. */
  description?: string | null
  description_blocks?: Json
  category_id?: string | null
  subcategory_id?: string | null
  image?: string | null
  brand?: string | null
  is_active?: boolean
  seo_title?: string | null
  seo_description?: string | null
  seo_keywords?: string[] | null
  tags?: string[] | null
  is_online_enabled?: boolean
  online_price?: number | null
  online_sale_price?: number | null
  google_product_category?: string | null
  meta_product_category?: string | null
}

export type ProductFiling = Pick<ProductFields, 'category_id' | 'subcategory_id'>

export interface ProductChanges extends Partial<ProductFields> {
  /** Only from the variants editor: the variants given with it are all that the product keeps. */
  has_variants?: boolean
  /** The variants that the editor opened with; one that somebody has added since is kept. */
  known_variant_ids?: string[]
  /** With `tags`: those that the editor opened with. What others have added or removed since stays so. */
  tags_shown?: string[]
  /** With `description`: that of the page. It stays in the client, which asks if a colleague has changed it. */
  description_shown?: string
  /** With a category or subcategory: those of the page, which stay in the client for the same reason. */
  filing_shown?: ProductFiling
}

/** A variant to be created. */
export interface VariantFields {
  sku: string
  price: number
  name?: string | null
  cost_price?: number | null
  /** Not used where units have codes of their own: their number is the stock. */
  stock?: number
  threshold?: number
  /** The one code that all units share. */
  barcode?: string | null
  barcode_type?: BarcodeType | null
  tracking_mode?: TrackingMode | null
  /** Codes of single units to register. */
  scannedBarcodes?: string[]
  gtin?: string | null
  mpn?: string | null
  condition?: Condition | null
  weight_grams?: number | null
  dimensions_cm?: string | null
  image?: string | null
  variant_attributes?: Record<string, string> | null
  /** The name that was made of the attributes. Where the variant has got another one, they change along. */
  generated_name?: string
  is_default?: boolean
  is_active?: boolean
}

export interface StockChange {
  /** A count, which replaces the stored number. */
  stock?: number
  /** The stock before the count: if it has changed since, the save fails with `UnclearCountError`. */
  stock_shown?: number
  /** How often that had gone up: the save also fails if goods were sold and others came in, which leaves the same number. */
  raises_shown?: number
  /** How many units online orders hold that are still on the shelf; the save also fails if they are others. */
  held_shown?: number
  /** A delta, so that what is sold meanwhile stays sold. */
  stock_change?: number
  threshold?: number
}

/** Changes to an existing variant. An omitted key keeps its value, and null clears it. */
export interface VariantChanges extends Partial<VariantFields>, StockChange {
  id: string
  /** With `variant_attributes`: those that the editor opened with. What others have changed since stays so. */
  attributes_shown?: Record<string, string>
  /** With a price: those that the page showed. They stay in the client, which asks if a colleague has changed them. */
  prices_shown?: Pick<VariantFields, 'price' | 'cost_price'>
  /** Codes of available units to take out. */
  removed_barcodes?: string[]
  /** On a change to tracking by unit: how many units are there, where that isn't the stock. */
  unit_count?: number
}

/** A variant whose stock only somebody at the shelf can tell. */
export interface UnclearCount {
  variant_id: string
  /** With that of its product. */
  name: string
  /** As it is stored now. */
  stock: number
  /** How often that has gone up. */
  raises: number
  /** Units of online orders that nobody has begun to pack. They are on the shelf, but not in the stock. */
  held: number
  /** The units that are stored, oldest first, if it is to be tracked by unit again and their number isn't the stock. */
  barcodes: string[] | null
  /** How many of them, the last ones, were scanned since the variant was saved. The others may be gone. */
  scanned: number
}

/** A product's RPC payload. */
export type ProductPayload = Omit<ProductChanges, 'tags_shown' | 'description_shown' | 'filing_shown'> & {
  id?: string
}

/** A variant's payload: updated if it has an `id`, otherwise created. */
export type VariantPayload = Omit<Partial<VariantChanges>, 'scannedBarcodes' | 'prices_shown'> & {
  scanned_barcodes?: string[]
}

/** The procedures' result. */
export interface ProductWriteResult {
  product_id: string
  variant_ids: string[]
}

export interface WrittenProduct {
  productId: string
  /** In the order of the variants given. */
  variantIds: string[]
}
