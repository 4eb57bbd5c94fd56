import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { readInBatches } from '@/foundation/backend/in-batches'
import { unwrap } from '@/foundation/backend/unwrap'
import { otherForms } from '@/services/products/barcode-types'
import type { InventoryItem } from '@/services/products/product-records'

/** More than anybody can choose from. */
const MOST_WITH_ONE_CODE = 20

/** The variant of a unit that may be sold. */
export async function findUnitForSale(barcode: string, storeId: string): Promise<string | null> {
  return unwrap(await backendClient.rpc('find_unit_for_sale', { p_store_id: storeId, p_barcode: barcode }))
}

/**
 * The variants that a code stands for: it is shared by all their units, or it is that of a single unit. Lists and feeds often
 * name the maker's code alone, which then counts as the variant's own; that of others counts where nothing else has it.
 */
export async function getProductsByBarcode(barcode: string, storeId: string): Promise<InventoryItem[]> {
  await setStoreContext(storeId)
  const variants = () => backendClient.from('inventory_view').select('*').eq('store_id', storeId)
  const variantsWith = async (column: 'barcode' | 'gtin', forms?: string[]) =>
    unwrap(
      await (forms ? variants().in(column, forms) : variants().eq(column, barcode))
        .order('name')
        .order('sku')
        .limit(MOST_WITH_ONE_CODE),
      `Error fetching product with barcode ${barcode}:`,
    )
  // At once: a cashier may go on to the payment before a distant server has answered one after the other.
  const [ownVariants, makersVariants, unitVariant] = await Promise.all([
    variantsWith('barcode'),
    variantsWith('gtin'),
    findUnitForSale(barcode, storeId),
  ])
  const matchingVariants =
    ownVariants.length > 0
      ? [...ownVariants, ...makersVariants.filter((variant) => !variant.barcode)]
      : makersVariants
  if (!unitVariant) {
    const forms = otherForms(barcode)
    if (matchingVariants.length > 0 || forms.length === 0) return matchingVariants
    const variantsOfForm = await variantsWith('barcode', forms)
    return variantsOfForm.length > 0 ? variantsOfForm : variantsWith('gtin', forms)
  }
  const { data, error } = await variants().eq('variant_id', unitVariant).maybeSingle()
  if (!data) console.error(`Error fetching product for variant ${unitVariant}:`, error)
  return data ? [...matchingVariants, { ...data, scannedBarcodes: [barcode] }] : matchingVariants
}

export interface VariantPrices {
  price: number
  cost_price: number
}

/** The current prices of each of these variants, and its SKU. */
export async function getVariantPrices(
  variantIds: readonly string[],
  storeId: string,
): Promise<Map<string, VariantPrices & { sku: string }>> {
  await setStoreContext(storeId)
  const rows = await readInBatches(variantIds, (batch) =>
    backendClient
      .from('inventory_view')
      .select('variant_id, sku, price, cost_price')
      .eq('store_id', storeId)
      .in('variant_id', batch),
  )
  return new Map(
    rows.map(({ variant_id, sku, price, cost_price }) => [
      variant_id,
      { sku, price: price ?? 0, cost_price: cost_price ?? 0 },
    ]),
  )
}

/** The current stock of each of these variants. */
export async function getStockLevels(
  variantIds: string[],
  storeId: string,
  signal?: AbortSignal,
): Promise<Map<string, number>> {
  await setStoreContext(storeId)
  const rows = await readInBatches(variantIds, (batch) => {
    const levels = backendClient
      .from('inventory_view')
      .select('variant_id, stock')
      .eq('store_id', storeId)
      .in('variant_id', batch)
    return signal ? levels.abortSignal(signal) : levels
  })
  return new Map(rows.map(({ variant_id, stock }) => [variant_id, stock]))
}
