/*
 * Reads a store's newsletter subscribers as pages and as counts, and unsubscribes one of them.
 * Each operation awaits setStoreContext before it sends a request, and each is limited to the
 * store's production rows. Both query keys start with the store id and "newsletter-subscribers",
 * so invalidating that prefix refreshes the list and the counts together.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { searchFilter } from '@/foundation/backend/search-filter'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'

export type NewsletterSubscriber = Row<'newsletter_subscribers'>

/**
 * With head set, the request brings back the exact count and no rows.
 */
const subscribersOf = (storeId: string, head = false) =>
  backendClient
    .from('newsletter_subscribers')
    .select('*', { count: 'exact', head })
    .match({ store_id: storeId, environment: 'production' })

export const subscribersQuery = (storeId: string, request: PageRequest<{ search: string }>) =>
  queryOptions({
    queryKey: [storeId, 'newsletter-subscribers', request],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      // Nothing is sent until the builder is awaited below. The second sort, by id, settles equal
      // created_at values, so that a row doesn't repeat or go missing between pages.
      const rows = subscribersOf(storeId)
        .or(searchFilter(['email', 'source'], request.filters.search))
        .order('created_at', { ascending: false })
        .order('id')
        .range(request.from, request.to)
      return unwrapPage(await rows, 'Error loading subscribers:')
    },
  })

export const subscriberCountsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'newsletter-subscribers', 'counts'],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      // The three counts don't depend on each other, so they run side by side.
      const [active, all, synced] = await Promise.all([
        subscribersOf(storeId, true).eq('status', 'subscribed'),
        subscribersOf(storeId, true),
        subscribersOf(storeId, true).not('klaviyo_synced_at', 'is', null),
      ])
      return {
        active: unwrapPage(active).total,
        all: unwrapPage(all).total,
        synced: unwrapPage(synced).total,
      }
    },
  })

export async function unsubscribeNewsletterSubscriber(
  storeId: string,
  { id }: { id: string },
): Promise<void> {
  await setStoreContext(storeId)
  const now = new Date(serverNow()).toISOString()
  // The match on store and environment keeps an id from elsewhere from being updated. single()
  // makes an update that hits no row an error instead of a silent success.
  unwrap(
    await backendClient
      .from('newsletter_subscribers')
      .update({ status: 'unsubscribed', unsubscribed_at: now, updated_at: now })
      .match({ id, store_id: storeId, environment: 'production' })
      .select('id')
      .single(),
  )
}
