import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'

export type ListingReviewStatus = Database['public']['Functions']['merchant_listing_status']['Returns']

async function getListingReviewStatus(storeId: string): Promise<ListingReviewStatus> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('merchant_listing_status', { p_store_id: storeId }))
}

/** Where a marketplace seller stands: what is missing to sell, and the products that the operator has rejected. */
export const listingStatusQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'listing-status'],
    queryFn: () => getListingReviewStatus(storeId),
    staleTime: 0,
  })

/** Sends what is online for review or, once the store is live, the products that were rejected. */
export async function submitMarketplaceListing(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('submit_merchant_listing', { p_store_id: storeId }))
}
