import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { readInBatches } from '@/foundation/backend/in-batches'
import type { RowChanges } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { unwrap } from '@/foundation/backend/unwrap'
import { refreshCatalogProductsNow } from '@/services/products/product-catalog'
import type { Product } from '@/services/products/product-records'

export type ZeroPricedOnlineProduct =
  Database['public']['Functions']['list_zero_priced_online_products']['Returns'][number]

/** What is published online without a price above 0, and so can't be bought. */
export async function getZeroPricedOnlineProducts(storeId: string): Promise<ZeroPricedOnlineProduct[]> {
  await requireStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('list_zero_priced_online_products', { p_store_id: storeId }),
    'Error fetching online products without a price:',
  )
}

/** The names of those of these products that are sold online at an online or sale price of their own. */
export async function getNamesPricedOnline(
  productIds: readonly string[],
  storeId: string,
): Promise<string[]> {
  if (productIds.length === 0) return []
  await requireStoreContext(storeId)
  const products = await readInBatches(productIds, (batch) =>
    backendClient
      .from('products')
      .select('name')
      .match({ store_id: storeId, is_online_enabled: true })
      .in('id', batch)
      .or('online_price.gt.0,online_sale_price.gt.0'),
  )
  return products.map(({ name }) => name)
}

/** Edits of the online store, which touch a product's own row alone. */
export const OnlineProductService = {
  async update(
    productId: string,
    storeId: string,
    { online_name, ...fields }: Omit<RowChanges<'products'>, 'description' | 'description_blocks'>,
  ): Promise<Product | null> {
    await requireStoreContext(storeId)
    if (!productId) throw new Error('productId is required')
    const data = unwrap(
      await backendClient
        .from('products')
        .update({ ...fields, ...(online_name && { name: online_name }) })
        .eq('id', productId)
        .eq('store_id', storeId)
        .select('*')
        .maybeSingle(),
    )
    await refreshCatalogProductsNow(storeId)
    return data
  },
}
