/*
 * Gives the store's side of messaging as query options for TanStack Query, along with calls for
 * presence. The queries set the store context before they ask the backend, and their keys begin
 * with the store's id, so stores never share cached data. Invalidating the prefix of store id and
 * 'messaging' reaches threads, statistics and waiting mails, but not the linked product, whose key
 * differs.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'
import { messagingService } from './messaging-service'
import type { ThreadFilters } from './thread-summary'

async function listThreads(storeId: string, filters: ThreadFilters) {
  await setStoreContext(storeId)
  return messagingService.threads.getThreads(storeId, 'store', filters)
}

/**
 * Goes through the list, so a single thread has the same summarized shape and must belong to the
 * store. No match gives null, since a query function may not return undefined.
 */
export const getInboxThread = async (storeId: string, id: string) =>
  (await listThreads(storeId, { id }))[0] ?? null

/**
 * The filters are part of the key, so each combination is cached separately. With a staleTime of 0
 * a cached list is shown at once and fetched again on the next mount.
 */
export const inboxQuery = (storeId: string, filters: ThreadFilters) =>
  queryOptions({
    queryKey: [storeId, 'messaging', 'threads', filters],
    queryFn: () => listThreads(storeId, filters),
    staleTime: 0,
  })

/**
 * With a gcTime of 0 the thread leaves the cache as soon as nothing uses it, so reopening it
 * starts from a fresh load.
 */
export const inboxThreadQuery = (storeId: string, id: string) =>
  queryOptions({
    queryKey: [storeId, 'messaging', 'thread', id],
    queryFn: () => getInboxThread(storeId, id),
    gcTime: 0,
  })

export const inboxStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'messaging', 'stats'],
    queryFn: async () => {
      await setStoreContext(storeId)
      return messagingService.threads.getMessagingStats(storeId, 'store')
    },
  })

/** Mails that wait because the store has sent what it may in this hour. */
export const waitingMailsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'messaging', 'waiting-mails'],
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(await backendClient.rpc('get_waiting_mails', { p_store_id: storeId }))
    },
  })

export const linkedProductQuery = (storeId: string, productId: string) =>
  queryOptions({
    queryKey: [storeId, 'thread-product', productId],
    // Looks only at the product's default row; without one the result is null, not an error.
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(
        await backendClient
          .from('online_inventory_view')
          .select('product_id, name, selling_price, image, primary_media_url, sku')
          .match({ store_id: storeId, product_id: productId, is_default: true })
          .limit(1)
          .maybeSingle(),
        'Error loading linked product for messaging thread:',
      )
    },
  })

export async function recordMerchantPresence(storeId: string, userId: string): Promise<void> {
  await setStoreContext(storeId)
  const presence = {
    store_id: storeId,
    user_id: userId,
    last_seen_at: new Date(serverNow()).toISOString(),
    environment: 'production',
  }
  // The conflict columns keep one row per store and user: a repeated call moves last_seen_at
  // forward instead of adding a row.
  unwrap(await backendClient.from('merchant_presence').upsert(presence, { onConflict: 'store_id,user_id' }))
}

export const getCustomerPresence = (storeId: string, threadId: string) =>
  invokeEdgeFunction<{ customerOnline?: unknown } | null>(
    'messaging-presence',
    { storeId, threadId },
    { skipLog: true },
  )
