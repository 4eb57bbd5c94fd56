/*
 * Holds the backend calls and query definitions for payouts, adjustments, destinations, order
 * splits and refunds. Components read through the query options and write through the plain async
 * functions; most calls are database procedures, and each response goes through unwrap. The query
 * keys decide what a write refreshes: the payout list and adjustments share one prefix, while
 * destinations, splits and refunds have keys of their own.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap } from '@/foundation/backend/unwrap'

/**
 * Inferred from the list call, so the row shape is declared in one place and the other types and
 * helpers follow it.
 */
export type MarketplacePayout = Awaited<ReturnType<typeof listPayouts>>['rows'][number]
export type PayoutStatus = MarketplacePayout['status']

/**
 * A list of key prefixes, hence the nested array. TanStack Query matches by prefix, so this one
 * reaches each list page and each merchant's adjustments, but not payout-destination or
 * payout-splits.
 */
export const PAYOUT_KEYS = [['operator', 'payouts']]

const listPayouts = async ({ filters, from, to }: PageRequest<{ status: string; search: string }>) =>
  unwrap(
    await backendClient.rpc('list_marketplace_payouts', {
      p_from: from,
      p_to: to,
      p_status: filters.status || null,
      p_search: filters.search,
    }),
  )

/**
 * The whole request is part of the key, so each combination of page, status and search is cached
 * on its own.
 */
export const payoutsQuery = (request: PageRequest<{ status: string; search: string }>) =>
  queryOptions({ queryKey: ['operator', 'payouts', request], queryFn: () => listPayouts(request) })

/** Runs from the end of the last cycle until now. */
export async function runPayoutCycle() {
  const rows = unwrap(await backendClient.rpc('reconcile_marketplace_payouts', {}))
  return { rows, count: rows.length, total_net: rows.reduce((sum, row) => sum + row.net_payout, 0) }
}

interface PayoutAdjustment {
  /** The idempotency key. */
  id: string
  merchant_store_id: string
  net_payout: number
  reason: string
  currency?: string
  /** How many adjustments of the merchant the form showed. */
  seen?: number
}

/**
 * Stays idle while no merchant is chosen, which is an empty id. With a stale time of 0, cached
 * adjustments count as outdated at once and are fetched again when the query is next mounted.
 */
export const adjustmentsQuery = (merchantId: string) =>
  queryOptions({
    queryKey: ['operator', 'payouts', 'adjustments', merchantId],
    queryFn: async () =>
      unwrap(
        await backendClient
          .from('marketplace_payouts')
          .select('net_payout, currency, notes, created_at')
          .match({ merchant_store_id: merchantId, payout_method: 'adjustment' })
          .order('created_at', { ascending: false }),
      ),
    enabled: merchantId !== '',
    staleTime: 0,
  })

/**
 * An empty currency falls back to USD as well as a missing one, because of ||. The seen count uses
 * ?? instead, so 0, meaning that the form showed no adjustments, is sent as 0 and not as null.
 */
export async function createPayoutAdjustment(adjustment: PayoutAdjustment) {
  return unwrap(
    await backendClient.rpc('marketplace_payout_adjust', {
      p_id: adjustment.id,
      p_merchant_store_id: adjustment.merchant_store_id,
      p_net_payout: adjustment.net_payout,
      p_reason: adjustment.reason,
      p_currency: adjustment.currency || 'USD',
      p_seen: adjustment.seen ?? null,
    }),
  )
}

/** `transferred` is the amount that the operator was shown: a colleague may have paid a part of it since. */
export async function markPayoutPaid(id: string, reference: string, transferred?: number): Promise<void> {
  // An amount of 0 is passed on as 0; only a missing amount becomes null.
  unwrap(
    await backendClient.rpc('marketplace_payout_mark_paid', {
      p_payout_id: id,
      p_reference: reference,
      p_transferred: transferred ?? null,
    }),
  )
}

/** The reference is that of the transfer which came back. */
export async function markPayoutFailed(id: string, reference: string, reason: string): Promise<void> {
  unwrap(
    await backendClient.rpc('marketplace_payout_mark_failed', {
      p_payout_id: id,
      p_reason: reason,
      p_reference: reference,
    }),
  )
}

const getPayoutDestination = async (merchantId: string) =>
  unwrap(await backendClient.rpc('marketplace_payout_destination', { p_merchant_store_id: merchantId }))

/**
 * Keyed by merchant, so payouts of the same merchant share one entry. It goes stale at once, since
 * the due amounts and accounts are read just before money is sent.
 */
export const payoutDestinationQuery = (merchantId: string) =>
  queryOptions({
    queryKey: ['operator', 'payout-destination', merchantId],
    queryFn: () => getPayoutDestination(merchantId),
    staleTime: 0,
  })

/** Refunds that shoppers are owed, and that the platform's payment account still has to send. */
export const listRefundsToSend = async () => unwrap(await backendClient.rpc('marketplace_refunds_to_send'))

export type RefundToSend = Awaited<ReturnType<typeof listRefundsToSend>>[number]

/**
 * A constant rather than a function, as the call takes no input. Its key is reused to invalidate
 * the list after a refund is marked.
 */
export const refundsToSendQuery = queryOptions({
  queryKey: ['operator', 'refunds'],
  queryFn: listRefundsToSend,
})

export async function markMarketplaceRefundSent(id: string): Promise<void> {
  unwrap(await backendClient.rpc('marketplace_refund_mark_sent', { p_refund_id: id }))
}

export const listPayoutOrderSplits = async (merchantId: string, from: string, to: string) =>
  unwrap(
    await backendClient.rpc('marketplace_payout_splits', {
      p_merchant_store_id: merchantId,
      p_from: from,
      p_to: to,
    }),
  )

/**
 * Splits are looked up by merchant and period, not by payout id. The id serves only as the cache
 * key.
 */
export const payoutSplitsQuery = (payout: MarketplacePayout) =>
  queryOptions({
    queryKey: ['operator', 'payout-splits', payout.id],
    queryFn: () => listPayoutOrderSplits(payout.merchant_store_id, payout.period_start, payout.period_end),
  })
