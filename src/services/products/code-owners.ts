/*
 * Finds who already has given barcodes, by asking in batches first for variants with a shared code
 * and then for single units. Both results are brought to one shape, and those of the product in
 * question are dropped at the end. A code found both ways is listed twice, the shared one first.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { readInBatches } from '@/foundation/backend/in-batches'

export interface CodeOwner {
  barcode: string
  name: string
  sku: string
  /** Of the single unit that has it. */
  status?: string
}

/** The variants of other products, deleted ones apart, that have one of these barcodes, be it on a single unit. */
export async function findCodeOwners(
  barcodes: readonly string[],
  storeId: string,
  productId?: string,
): Promise<CodeOwner[]> {
  if (barcodes.length === 0) return []
  await setStoreContext(storeId)
  const variantsWith = (column: 'barcode' | 'gtin') =>
    readInBatches(barcodes, (batch) => {
      const variants = backendClient
        .from('inventory_view')
        .select('barcode, gtin, name, sku, product_id')
        .eq('store_id', storeId)
        .in(column, batch)
      // A gtin counts only for a variant without a barcode, which also keeps one variant from
      // being found by both columns.
      return column === 'gtin' ? variants.is('barcode', null) : variants
    })
  // Rows found by gtin have a null barcode, so the gtin stands in as the code that matched.
  const shared = [...(await variantsWith('barcode')), ...(await variantsWith('gtin'))].map(
    ({ gtin, ...owner }) => ({ ...owner, barcode: owner.barcode ?? gtin, status: undefined }),
  )
  const units = await readInBatches(barcodes, (batch) =>
    backendClient
      .from('barcode_inventory')
      .select('barcode, status, variant:product_variants(sku, product_id, product:products(name))')
      .eq('store_id', storeId)
      .in('barcode', batch),
  )
  const unitOwners = units.flatMap(({ barcode, status, variant }) =>
    variant ? { barcode, status, name: variant.product?.name ?? '', ...variant } : [],
  )
  return [...shared, ...unitOwners].flatMap(({ barcode, name, sku, status, product_id }) =>
    product_id === productId ? [] : { barcode: barcode ?? '', name, sku, status },
  )
}
