/*
 * Reads and deletes a store's carts, wishlists and checkouts, and wraps the reads used on screen
 * as React Query options. Each service method sets the store context before its request goes out,
 * then passes the answer through unwrap. The exported queries share the key prefix of store id and
 * 'shopping', so one invalidation by that prefix reaches them together.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { inStore } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'
import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getReportPeriodRange } from '@/services/reports/report-periods'
import { groupCarts } from './shopper-groups'

/**
 * Sets the store context as a side effect of building the arguments. Callers await it inside the
 * rpc call's argument list, and arguments are evaluated before the call, so the context is in
 * place when the rpc starts.
 */
async function storeArgument(storeId: string) {
  await setStoreContext(storeId)
  return { p_store_id: storeId }
}

/**
 * The filter joins the store condition with the caller's key, so an id from another store matches
 * nothing. The key is spread last and would win over a store column of the same name, so it should
 * name other columns.
 */
async function deleteRows(
  table: 'shopping_carts' | 'wishlists',
  storeId: string,
  key: Record<string, string>,
) {
  await setStoreContext(storeId)
  unwrap(
    await backendClient
      .from(table)
      .delete()
      .match({ ...inStore(storeId), ...key }),
  )
}

export const ShoppingCartsService = {
  async getCarts(storeId: string) {
    await setStoreContext(storeId)
    const lines = backendClient.from('shopping_carts').select('*').match(inStore(storeId))
    return unwrap(await lines.order('updated_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
  },
  async getWishlists(storeId: string) {
    await setStoreContext(storeId)
    const entries = backendClient.from('wishlists').select('*').match(inStore(storeId))
    return unwrap(await entries.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
  },
  // Grouping happens inside the fetch, so the cache holds finished cart groups and not the single
  // lines.
  getGroupedCarts: async (storeId: string) =>
    groupCarts(
      unwrap(
        await backendClient.rpc('list_cart_lines', await storeArgument(storeId)),
        'Error fetching carts:',
      ),
    ),
  getWishlistsWithDetails: async (storeId: string) =>
    unwrap(
      await backendClient.rpc('list_wishlist_entries', await storeArgument(storeId)),
      'Error fetching wishlists:',
    ),
  getAbandonedCheckouts: async (storeId: string) =>
    unwrap(
      await backendClient.rpc('list_abandoned_checkouts', await storeArgument(storeId)),
      'Error fetching abandoned checkouts:',
    ),
  async getAnalytics(storeId: string) {
    // "Today" starts at the store's own midnight, not the browser's. The time zone comes from the
    // open store and not from storeId, so the two are expected to be the same store.
    const { start: p_today } = getReportPeriodRange({
      period: 'today',
      timeZone: timeZoneOf(readOpenStore()),
    })
    return unwrap(
      await backendClient.rpc('get_shopping_summary', { ...(await storeArgument(storeId)), p_today }),
      'Error fetching analytics:',
    )
  },
  getConversionAnalytics: async (storeId: string) =>
    unwrap(
      await backendClient.rpc('get_shopping_conversion', await storeArgument(storeId)),
      'Error fetching conversion analytics:',
    ),
  deleteCart: (storeId: string, id: string) => deleteRows('shopping_carts', storeId, { id }),
  deleteWishlist: (storeId: string, id: string) => deleteRows('wishlists', storeId, { id }),
  // Can remove several rows at once, since it matches the session and not a single row id.
  deleteCartBySession: (storeId: string, session_id: string) =>
    deleteRows('shopping_carts', storeId, { session_id }),
}

/**
 * Takes the reader first and the store id later, so a component can call the result with just its
 * store. With staleTime 0 the data counts as stale at once, and a tab that mounts again refetches.
 * Readers are passed detached from the service object, so they must not use `this`.
 */
const shoppingQuery =
  <Data>(name: string, read: (storeId: string) => Promise<Data>) =>
  (storeId: string) =>
    queryOptions({ queryKey: [storeId, 'shopping', name], queryFn: () => read(storeId), staleTime: 0 })

export const cartsQuery = shoppingQuery('carts', ShoppingCartsService.getGroupedCarts)
export const wishlistsQuery = shoppingQuery('wishlists', ShoppingCartsService.getWishlistsWithDetails)
export const checkoutsQuery = shoppingQuery('checkouts', ShoppingCartsService.getAbandonedCheckouts)
export const summaryQuery = shoppingQuery('summary', ShoppingCartsService.getAnalytics)
export const conversionQuery = shoppingQuery('conversion', ShoppingCartsService.getConversionAnalytics)
