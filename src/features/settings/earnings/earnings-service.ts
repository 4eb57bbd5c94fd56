/*
 * Reads a store's marketplace earnings as a query keyed by the store's id, which keeps the figures
 * of two stores apart.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

async function getMarketplaceEarnings(storeId: string) {
  // Awaited first, so that the store is set before the call goes out.
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('get_marketplace_earnings', { p_store_id: storeId }))
}

export const earningsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'marketplace-earnings'],
    queryFn: () => getMarketplaceEarnings(storeId),
  })
