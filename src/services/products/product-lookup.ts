import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { InventoryItem } from '@/services/products/product-records'

/** The variant that a code stands for: the code that all its units share, or one that a single unit has. */
export async function getProductByBarcode(barcode: string, storeId: string): Promise<InventoryItem | null> {
  await setStoreContext(storeId)
  const variants = () => backendClient.from('inventory_view').select('*').eq('store_id', storeId).limit(1)
  const shared = await variants().eq('barcode', barcode).maybeSingle()
  if (shared.error) {
    console.error(`Error fetching product with barcode ${barcode}:`, shared.error)
    throw new PostgrestError(shared.error)
  }
  if (shared.data) return shared.data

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
  const { data, error } = await backendClient
    .from('inventory_view')
    .select('variant_id, stock')
    .eq('store_id', storeId)
    .in('variant_id', variantIds)
  if (error) throw new PostgrestError(error)
  return new Map(data.map(({ variant_id, stock }) => [variant_id, stock]))
}
