import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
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
