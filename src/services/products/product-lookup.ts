import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { InventoryItem } from '@/services/products/product-records'

/** The variant that a code stands for: the code that all its units share, or one that a single unit has. */
export async function getProductByBarcode(barcode: string, storeId: string): Promise<InventoryItem | null> {
  await setStoreContext(storeId)
  const variants = () => backendClient.from('inventory_view').select('*').eq('store_id', storeId).limit(1)
  const shared = unwrap(
    await variants().eq('barcode', barcode).maybeSingle(),
    `Error fetching product with barcode ${barcode}:`,
  )
  if (shared) return shared

  const { data: unit } = await backendClient
    .from('barcode_inventory')
    .select('variant_id')
    .eq('store_id', storeId)
    .eq('barcode', barcode)
    .eq('status', 'available')
    .limit(1)
    .maybeSingle()
  if (!unit) return null
  const { data, error } = await variants().eq('variant_id', unit.variant_id).maybeSingle()
  if (!data) console.error(`Error fetching product for variant ${unit.variant_id}:`, error)
  return data && { ...data, scannedBarcodes: [barcode] }
}

/** The current stock of each of these variants. */
export async function getStockLevels(variantIds: string[], storeId: string): Promise<Map<string, number>> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient
      .from('inventory_view')
      .select('variant_id, stock')
      .eq('store_id', storeId)
      .in('variant_id', variantIds),
  )
  return new Map(data.map(({ variant_id, stock }) => [variant_id, stock]))
}
