import { PostgrestError } from '@supabase/postgrest-js'
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { otherForms } from '@/services/products/barcode-types'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import { findUnitForSale, getProductsByBarcode } from '@/services/products/product-lookup'

/** One physical unit with its own code. */
export type BarcodeUnit = Row<'barcode_inventory'>

export interface BarcodeAvailability {
  available: boolean
  item?: BarcodeUnit
  reason?: string
}

export async function getVariantBarcodes(variantId: string, storeId: string): Promise<BarcodeUnit[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('barcode_inventory')
      .select('*')
      .eq('variant_id', variantId)
      .eq('store_id', storeId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** The codes of a variant's units that can be handed over. */
export const unitCodesQuery = (storeId: string, variantId: string) =>
  queryOptions({
    queryKey: [storeId, 'variant-units', variantId, 'available'],
    queryFn: async () =>
      (await getVariantBarcodes(variantId, storeId)).flatMap(({ barcode, status, deleted_at }) =>
        status === 'available' && !deleted_at ? [barcode] : [],
      ),
    staleTime: 0,
  })

/** Whether the unit with this code can be sold. */
export async function checkBarcodeAvailability(
  barcode: string,
  storeId: string,
): Promise<BarcodeAvailability> {
  await setStoreContext(storeId)
  const item = unwrap(
    await backendClient
      .from('barcode_inventory')
      .select('*')
      .eq('barcode', barcode)
      .eq('store_id', storeId)
      .maybeSingle(),
  )
  if (!item) return { available: false, reason: 'Barcode not found in inventory' }
  if (item.status !== 'available' && !(await findUnitForSale(barcode, storeId))) {
    return { available: false, item, reason: `Barcode is ${item.status}` }
  }
  return { available: true, item }
}

/** What to tell a cashier whose scan finds nothing to sell. Of equal units, the one in hand may be an online order's. */
export async function describeUnsoldCode(barcode: string, storeId: string | null) {
  const isUnit = storeId !== null && (await checkBarcodeAvailability(barcode, storeId)).item !== undefined
  return {
    title: isUnit ? 'Sold, or kept for an online order: take another one' : 'Product not found',
    description: `Barcode: ${barcode}`,
  }
}

export async function refreshCatalogAfterBarcodeChange(storeId: string): Promise<void> {
  try {
    await refreshProductCatalog(storeId)
  } catch (error) {
    console.error('barcode-inventory: catalog refresh failed (non-fatal):', error)
  }
}

/** Why a sold unit's code is refused, and what to do: sales and returns know the unit by it. */
const SOLD_UNIT_ADVICE =
  'It may be kept for an online order that nobody packs yet: leave it as it is then. If it was sold and has come back, first record its return or the refund of its online order, or void its wholesale invoice. If its customer was given another one by mistake, exchange it for that one under Returns. One that you bought back needs a label with a new code.'

/** `holder` has the unit in stock; without one it has left. */
export const describeTakenCode = (barcode: string, holder?: { name: string; sku: string }) =>
  holder
    ? `${barcode} is in stock as ${holder.name} (${holder.sku}). If that is wrong, remove it there first.`
    : `Barcode ${barcode} already exists in inventory. ${SOLD_UNIT_ADVICE}`

/** Registers one more unit of a variant under its own code. */
export async function addUnitBarcode(
  barcode: string,
  variantId: string,
  storeId: string,
): Promise<BarcodeUnit> {
  const owners = await getProductsByBarcode(barcode, storeId)
  const otherOwner = owners.find(
    ({ variant_id, barcode: code }) => code === barcode && variant_id !== variantId,
  )
  // The till takes a shared code for its product, whatever single unit has it too.
  if (otherOwner) throw new Error(`${barcode} is the barcode of ${otherOwner.name} (${otherOwner.sku})`)
  const makersCodes = [barcode, ...otherForms(barcode)]
  const product = owners.find(
    ({ gtin, scannedBarcodes }) => !scannedBarcodes && makersCodes.includes(gtin ?? ''),
  )
  if (product) {
    throw new Error(
      `${barcode} is the code of all pieces of ${product.name} (${product.sku}). Scan the serial number of this one, or choose Quantity-based if it has none.`,
    )
  }
  const { data, error } = await backendClient
    .from('barcode_inventory')
    .insert({ barcode, variant_id: variantId, store_id: storeId })
    .select('*')
    .single()
  if (error?.code === '23505') {
    const holder = owners.find(
      ({ variant_id, scannedBarcodes }) => variant_id !== variantId && scannedBarcodes?.includes(barcode),
    )
    throw new Error(describeTakenCode(barcode, holder))
  }
  if (error) throw new PostgrestError(error)
  await refreshCatalogAfterBarcodeChange(storeId)
  return data
}

/** Leaves a unit alone that is not available any more. */
export async function removeUnitBarcode(unitId: string, storeId: string): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient
      .from('barcode_inventory')
      .delete()
      .eq('id', unitId)
      .eq('store_id', storeId)
      .eq('status', 'available'),
  )
  await refreshCatalogAfterBarcodeChange(storeId)
}

export { removeUnitBarcode as deleteAvailableBarcodeUnit }

/** The units that a sale or a wholesale shipment takes where none were scanned. */
export async function findOldestUnits(storeId: string, variantId: string, most: number): Promise<string[]> {
  await setStoreContext(storeId)
  const units = unwrap(
    await backendClient
      .from('barcode_inventory')
      .select('barcode, product_variants!inner(id)')
      // Goods that are counted by now keep their codes.
      .match({
        store_id: storeId,
        variant_id: variantId,
        status: 'available',
        'product_variants.tracking_mode': 'barcode',
      })
      .order('created_at')
      .order('barcode')
      .limit(most),
  )
  return units.map(({ barcode }) => barcode)
}
