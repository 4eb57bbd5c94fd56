/*
 * Lists the products on sale online without a usable price and writes edits to a single product
 * row. Both paths await openStore for the store before they query. An edit then updates the row
 * and refreshes the store's product catalog before it returns, so a failed update never reaches
 * the refresh.
 */
import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient } from '@/foundation/backend-client'
import type { Database } from '@/foundation/database'
import type { RowChanges } from '@/foundation/records'
import { answerOf } from '@/services/answers'
import { openStore } from '@/services/open-store'
import { refreshCatalogProductsNow } from '@/services/product-catalog'
import type { Product } from '@/services/product-records'

export type ZeroPricedOnlineProduct =
  Database['public']['Functions']['list_zero_priced_online_products']['Returns'][number]

/** What is published online without a price above 0, and so can't be bought. */
export async function getZeroPricedOnlineProducts(storeId: string): Promise<ZeroPricedOnlineProduct[]> {
  await openStore(storeId)
  return answerOf(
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
    await openStore(storeId)
    if (!productId) throw new Error('productId is required')
    // A non-empty online_name is written to the name column: 'Mug' sets name to 'Mug', while an
    // empty, null or undefined one spreads nothing and keeps the stored name. Both filters must
    // match, and when no row does, maybeSingle gives null data without an error.
    const { data, error } = await backendClient
      .from('products')
      .update({ ...fields, ...(online_name && { name: online_name }) })
      .eq('id', productId)
      .eq('store_id', storeId)
      .select('*')
      .maybeSingle()
    if (error) throw new PostgrestError(error)
    await refreshCatalogProductsNow(storeId)
    return data
  },
}
