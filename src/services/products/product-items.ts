/*
 * Handles a product and one variant of it as a single flat record, addressed by the id of its
 * catalogue row. Writes split the record into product and variant fields, pass both to the product
 * service and then read the row again from `inventory_view`, so the caller gets what is stored.
 * Update and delete look the row up first and throw if there is none.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type {
  InventoryItem,
  ProductFields,
  StockChange,
  VariantFields,
} from '@/services/products/product-records'
import {
  createProduct,
  deleteProduct,
  getLowStockProducts,
  getProducts,
  updateProductWithAllVariants,
} from '@/services/products/product-service'

/**
 * In a flat record `name`, `image` and `is_active` are the product's, so the variant's fields of
 * the same names are left out.
 */
type OnlyVariant = Omit<VariantFields, 'name' | 'image' | 'variant_attributes' | 'is_default' | 'is_active'>

/** A simple product as a flat record. */
export type FlatProductForm = ProductFields & OnlyVariant
export type FlatProductChanges = Partial<ProductFields & OnlyVariant> & StockChange

export const getStoreProducts = getProducts
export const getLowStockItems = getLowStockProducts

/** The catalogue row of a variant, or of a product's default variant. */
export async function findProductByItemId(itemId: string, storeId: string): Promise<InventoryItem | null> {
  await setStoreContext(storeId)
  // Several rows can share a product's id, so the default variant is sorted to the front before
  // the limit of one applies.
  const rowBy = async (column: 'variant_id' | 'id') =>
    unwrap(
      await backendClient
        .from('inventory_view')
        .select('*')
        .eq('store_id', storeId)
        .eq(column, itemId)
        .order('is_default', { ascending: false, nullsFirst: false })
        .limit(1)
        .maybeSingle(),
      `Error fetching the catalogue row of ${itemId}:`,
    )
  // The id is tried as a variant's first; the second query runs only if that finds no row.
  return (await rowBy('variant_id')) ?? (await rowBy('id'))
}

async function requireItem(itemId: string, storeId: string): Promise<InventoryItem> {
  const item = await findProductByItemId(itemId, storeId)
  if (!item) throw new Error(`Product with ID ${itemId} not found`)
  return item
}

/** Returns the new product's catalogue row. */
export async function createSimpleProduct(form: FlatProductForm, storeId: string): Promise<InventoryItem> {
  const { product, variant } = partsOf(form)
  const { name, sku, price } = form
  // `partsOf` returns these fields as optional, so the required ones are set again from the form.
  const id = await createProduct({ ...product, name }, { ...variant, sku, price }, storeId)
  return requireItem(id, storeId)
}

/** Writes what is given of a product and of the one variant meant, and returns its catalogue row. */
export async function updateProductByItemId(
  itemId: string,
  changes: FlatProductChanges,
  storeId: string,
): Promise<InventoryItem | null> {
  const item = await requireItem(itemId, storeId)
  const { product, variant } = partsOf(changes)
  // `partsOf` sets the variant keys even for fields that weren't given, so the values decide. A
  // null counts as a change, because it clears a field.
  const hasChanges = Object.values(variant).some((value) => value !== undefined)
  // A price sent with the product's id is refused here, as it doesn't say which variant is meant;
  // a name alone passes.
  if (hasChanges && item.has_variants && itemId !== item.variant_id) {
    throw new Error(`${item.name} has several variants. Choose the one to change.`)
  }
  const variants = hasChanges ? [{ ...variant, id: item.variant_id }] : []
  await updateProductWithAllVariants(item.product_id, product, variants, storeId)
  return findProductByItemId(itemId, storeId)
}

/** Deletes the product that the row belongs to. */
export async function deleteProductByItemId(itemId: string, storeId: string): Promise<true> {
  return deleteProduct((await requireItem(itemId, storeId)).product_id, storeId)
}

/** Splits a flat record into product and variant fields. */
function partsOf({
  sku,
  price,
  cost_price,
  stock,
  stock_change,
  threshold,
  barcode,
  barcode_type,
  tracking_mode,
  scannedBarcodes,
  gtin,
  mpn,
  condition,
  weight_grams,
  dimensions_cm,
  ...product
}: FlatProductChanges) {
  const stockFields = { stock, stock_change, threshold, tracking_mode, scannedBarcodes }
  const descriptiveFields = { sku, price, cost_price, gtin, mpn, condition, weight_grams, dimensions_cm }
  return { product, variant: { ...descriptiveFields, ...stockFields, barcode, barcode_type } }
}
