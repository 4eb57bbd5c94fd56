import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { readInBatches } from '@/foundation/backend/in-batches'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { unwrap } from '@/foundation/backend/unwrap'
import { readCatalog } from '@/services/catalog-cache'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import type {
  InventoryItem,
  InventoryTracking,
  Product,
  ProductChanges,
  ProductDetail,
  ProductFields,
  ProductPayload,
  StockChange,
  UnclearCount,
  VariantChanges,
  VariantFields,
  VariantPayload,
  WrittenProduct,
} from '@/services/products/product-records'
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'
import { ensureCategoriesActive } from '@/services/taxonomy/category-service'
import { ensureSubcategoryActiveChain } from '@/services/taxonomy/subcategory-service'

/** Thrown by every write that would give a variant a SKU that another one has. */
export class DuplicateSkuError extends Error {
  override readonly name = 'DuplicateSkuError'

  constructor(
    readonly sku: string,
    cause: unknown,
  ) {
    super(`A variant with SKU "${sku}" already exists. Please use a unique SKU.`, { cause })
  }
}

/** Thrown where only somebody at the shelf can tell a stock that was typed. Nothing was written. */
export class UnclearCountError extends Error {
  override readonly name = 'UnclearCountError'

  constructor(
    readonly counts: UnclearCount[],
    cause: unknown,
  ) {
    super('The stock was not confirmed, so nothing was saved.', { cause })
  }
}

/** The store's whole catalogue, a row for each variant, by name and with the default variant first. */
export async function getProducts(storeId: string): Promise<InventoryItem[]> {
  return readCatalog('products', storeId)
}

export async function getProductById(productId: string, storeId: string): Promise<ProductDetail | null> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('products')
      .select(
        `*, categories(id, name), variants:product_variants(*, inventory:inventory_tracking(stock, threshold, raises)),
        media:product_media(id, url, r2_key, media_type, position, alt_text, is_primary, variant_id, created_at)`,
      )
      .eq('id', productId)
      .eq('store_id', storeId)
      .is('variants.deleted_at', null)
      .order('is_default', { referencedTable: 'variants', ascending: false, nullsFirst: false })
      .order('created_at', { referencedTable: 'variants' })
      .order('position', { referencedTable: 'media' })
      .maybeSingle(),
    `Error fetching product with ID ${productId}:`,
  )
}

/** The descriptions of products by their ids, as HTML: catalogue rows come without them. */
export async function getDescriptions(
  productIds: readonly string[],
  storeId: string,
): Promise<Map<string, string>> {
  await setStoreContext(storeId)
  const rows = await readInBatches(
    productIds,
    (batch) =>
      backendClient.from('products').select('id, description').eq('store_id', storeId).in('id', batch),
    'Error fetching product descriptions:',
  )
  return new Map(rows.flatMap(({ id, description }) => (description ? [[id, description]] : [])))
}

/** Variants whose stock is at or below their low-stock level. */
export async function getLowStockProducts(storeId: string): Promise<InventoryItem[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('inventory_view')
      .select('*')
      .eq('store_id', storeId)
      .eq('is_low_on_stock', true)
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching low stock products:',
  )
}

const EMPTY_TO_NULL = [
  'seo_title',
  'seo_description',
  'google_product_category',
  'meta_product_category',
] as const
const LISTS = ['seo_keywords', 'tags'] as const

function normalizeOnlineFields(fields: ProductChanges): ProductChanges {
  const payload = { ...fields }
  for (const key of EMPTY_TO_NULL) if (payload[key] === '') payload[key] = null
  for (const key of LISTS) {
    if (payload[key] !== undefined && !Array.isArray(payload[key])) payload[key] = null
  }
  return payload
}

/** A product's payload, with only the given keys. */
export async function productPayload(fields: ProductPayload): Promise<ProductPayload> {
  const payload = normalizeOnlineFields(fields)
  if (!payload.description) return payload
  const { sanitizeHtml } = await import('@/services/html-sanitiser')
  return { ...payload, description: sanitizeHtml(payload.description) }
}

/** Units with codes of their own share none. */
export const variantPayload = ({
  scannedBarcodes,
  prices_shown: _,
  ...fields
}: Partial<VariantChanges>): VariantPayload => ({
  ...fields,
  ...(fields.tracking_mode === 'barcode' && { barcode: null }),
  scanned_barcodes: scannedBarcodes,
})

/** Passes the error through, except that a duplicate SKU error names the SKU and an unclear count the variants. */
export function readableRefusal(error: unknown): unknown {
  const { code, message, details } = normalizeBackendError(error)
  if (code === 'PT409' && details) return new UnclearCountError(JSON.parse(details), error)
  if (code !== '23505' || !message.includes('product_variants_sku_key')) return error
  return new DuplicateSkuError(details?.match(/=\([^,]+, (.*)\) already exists/)?.[1] ?? '', error)
}

async function write(
  procedure: 'create_product_with_variants' | 'update_product_with_variants',
  product: ProductPayload,
  variants: readonly (VariantFields | VariantChanges)[],
  storeId: string,
  saveKey?: string,
): Promise<WrittenProduct> {
  await setStoreContext(storeId)
  const { data, error } = await backendClient.rpc(procedure, {
    p_store_id: storeId,
    p_product: await productPayload(product),
    p_variants: variants.map(variantPayload),
    p_save_key: saveKey,
  })
  if (error) {
    console.error(`Error in ${procedure}:`, error)
    throw readableRefusal(error)
  }
  return { productId: data.product_id, variantIds: data.variant_ids }
}

/** Creates a product with all its variants, their stock and units, or nothing at all. The first leads unless one is marked. */
export async function createProductWithAllVariants(
  product: ProductFields,
  variants: readonly VariantFields[],
  storeId: string,
  saveKey?: string,
): Promise<WrittenProduct> {
  const writtenProduct = await write('create_product_with_variants', product, variants, storeId, saveKey)
  await refreshProductCatalog(storeId)
  return writtenProduct
}

/** Creates a simple product; returns its id. */
export async function createProduct(
  product: ProductFields,
  variant: VariantFields,
  storeId: string,
): Promise<string> {
  const onlyVariant = { ...variant, name: 'Default', is_default: true }
  return (await createProductWithAllVariants(product, [onlyVariant], storeId)).productId
}

/** Switches on the categories and subcategories that products have been put into. Never throws. */
export async function reopenCategories(changes: readonly ProductChanges[], storeId: string): Promise<void> {
  try {
    const categoryIds = changes.map(({ category_id }) => category_id)
    for (const id of new Set(changes.map(({ subcategory_id }) => subcategory_id))) {
      categoryIds.push(...(await ensureSubcategoryActiveChain(id, storeId)).categoryIds)
    }
    await ensureCategoriesActive(categoryIds, storeId)
  } catch (error) {
    console.warn('Category/subcategory reactivation (non-fatal):', error)
  }
}

/** A product's tags once somebody who has `seen` some of them has chosen theirs. */
export async function mergedTags(
  storeId: string,
  productId: string,
  seen: string[],
  chosen: string[],
): Promise<string[]> {
  await setStoreContext(storeId)
  const products = backendClient.from('products').select('tags').match({ id: productId, store_id: storeId })
  const [stored] = unwrap(await products)
  return mergedSelection(stored?.tags ?? [], seen, chosen)
}

/**
 * Writes what is given of a product and its variants in one step. Those with an `id` are changed, the others created;
 * variants that are not listed stay as they are, unless the list comes with `has_variants`.
 */
export async function updateProductWithAllVariants(
  productId: string,
  changes: ProductChanges,
  variants: readonly (VariantFields | VariantChanges)[],
  storeId: string,
  saveKey?: string,
): Promise<WrittenProduct> {
  const { tags_shown, description_shown: _, filing_shown: __, ...product } = changes
  if (product.tags && tags_shown)
    product.tags = await mergedTags(storeId, productId, tags_shown, product.tags)
  const writtenProduct = await write(
    'update_product_with_variants',
    { ...product, id: productId },
    variants,
    storeId,
    saveKey,
  )
  await reopenCategories([changes], storeId)
  await refreshProductCatalog(storeId)
  return writtenProduct
}

/** Writes what is given of the product alone; returns the row. */
export async function updateProduct(
  productId: string,
  changes: ProductChanges,
  storeId: string,
): Promise<Product | { id: string }> {
  await write('update_product_with_variants', { ...changes, id: productId }, [], storeId)
  await refreshProductCatalog(storeId)
  const { data } = await backendClient
    .from('products')
    .select('*')
    .eq('id', productId)
    .eq('store_id', storeId)
    .maybeSingle()
  return data ?? { id: productId }
}

/** Adds a variant with its stock and units to a product, or nothing at all; returns its id. */
export async function addProductVariant(
  productId: string,
  variant: VariantFields,
  storeId: string,
): Promise<string> {
  const { variantIds } = await updateProductWithAllVariants(productId, {}, [variant], storeId)
  const [variantId] = variantIds
  if (!variantId) throw new Error('The variant could not be added. Please try again.')
  return variantId
}

/** Changes the stock or low-stock level of one variant. Pass the same `saveKey` when retrying, and it counts once. */
export async function updateInventoryTracking(
  variantId: string,
  change: StockChange,
  storeId: string,
  saveKey?: string,
): Promise<InventoryTracking & { to_pack: number }> {
  await setStoreContext(storeId)
  const { tracking, to_pack } = unwrap(
    await backendClient.rpc('change_variant_stock', {
      p_store_id: storeId,
      p_variant_id: variantId,
      p_changes: { ...change },
      p_save_key: saveKey,
    }),
    `Error changing the stock of variant ${variantId}:`,
  )
  await refreshProductCatalog(storeId)
  return { ...tracking, to_pack }
}

/** It can be restored for 90 days. */
export async function deleteProduct(productId: string, storeId: string): Promise<true> {
  const { ok } = await softDeleteRow('products', productId, storeId)
  if (!ok) throw new Error('This product could not be deleted — it may already have been removed.')
  return true
}

const TAKEN: Record<string, string> = {
  product_variants_sku_key:
    'Another product has one of its SKUs by now. Give that one a different SKU first.',
  barcode_inventory_barcode_key: 'Another product has one of its barcodes by now. Remove that one first.',
}

/** Restores a deleted product with its variants and units, or names the conflict. */
export async function restoreProduct(productId: string, storeId: string): Promise<void> {
  const { ok, taken: takenField = '' } = await restoreRow('products', productId, storeId)
  if (ok) return
  throw new Error(
    TAKEN[takenField] ??
      'This product could not be restored — it may already be back, or the 90-day window has passed.',
  )
}

export {
  createProduct as createInventoryItem,
  deleteProduct as deleteInventoryItem,
  getLowStockProducts as getLowStockInventory,
  getProductById as getInventoryById,
  getProducts as getInventory,
  updateProduct as updateInventoryItem,
}
