/*
 * Reads a store's credits and their summary, moves a credit onto a gift card, and opens the credit
 * offers sent to customers. The staff calls set the store context first and pass the store id as
 * well. The offer call has no store id and identifies the offer by its token.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { containing } from '@/foundation/backend/search-filter'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'

export type StoreCreditView = Row<'store_credits_list'>

/**
 * A status of 'all' and an empty search add no condition. An order other than 'balance' leaves the
 * newest first.
 */
export interface CreditFilters {
  search: string
  status: string
  order: string
}

export async function listStoreCredits(storeId: string, { filters, from, to }: PageRequest<CreditFilters>) {
  // Awaited before the query is built and sent, so the request runs with this store as its
  // context.
  await setStoreContext(storeId)
  let query = backendClient
    .from('store_credits_list')
    .select('*', { count: 'exact' })
    .eq('store_id', storeId)
    .eq('environment', 'production')
  if (filters.search) query = query.filter('search_text', 'typed', containing(filters.search))
  if (filters.status !== 'all') query = query.eq('status', filters.status)
  // Added before the date order, so balance ranks first and the date only settles ties between
  // equal balances.
  if (filters.order === 'balance') query = query.order('balance', { ascending: false })
  // The id settles rows created at the same moment. Without it, such rows could change places
  // between requests and be repeated or skipped across pages.
  const response = await query.order('created_at', { ascending: false }).order('id').range(from, to)
  return unwrapPage(response, 'Error fetching store credits:')
}

export const storeCreditsQuery = (storeId: string, request: PageRequest<CreditFilters>) =>
  queryOptions({
    queryKey: [storeId, 'store-credits', 'list', request],
    // The whole request is part of the key, so each combination of filters and page has its own
    // cache entry.
    queryFn: () => listStoreCredits(storeId, request),
    staleTime: 0,
  })

export async function getStoreCreditSummary(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('get_store_credit_summary', { p_store_id: storeId }))
}

export const storeCreditSummaryQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'store-credits', 'summary'],
    queryFn: () => getStoreCreditSummary(storeId),
    staleTime: 0,
  })

/** Returns the card's code. Asking again returns the same one. */
export async function putCreditOnGiftCard(storeId: string, { id }: StoreCreditView): Promise<string> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('put_store_credit_on_gift_card', { p_store_id: storeId, p_credit_id: id }),
    'Error putting store credit on a gift card:',
  )
}

export interface CreditOffer {
  storeName: string
  returnNumber: string
  status: 'pending' | 'accepted' | 'refund_requested'
  /** Formatted in the store's currency. */
  amount: string
}

export type OfferAnswer = 'accept' | 'refund'

/** The offer behind a mailed link, after the customer's answer if there is one. */
export const openCreditOffer = (token: string, answer?: OfferAnswer) =>
  invokeEdgeFunction<CreditOffer>('store-credit-offer', { token, answer }, { skipLog: true })

/**
 * One failure is final, as retries are off. Opening the offer sends no answer; accepting or asking
 * for a refund means calling `openCreditOffer` with one.
 */
export const creditOfferQuery = (token: string) =>
  queryOptions({ queryKey: ['credit-offer', token], queryFn: () => openCreditOffer(token), retry: false })
