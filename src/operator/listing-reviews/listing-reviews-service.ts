/*
 * Reads the review queue and single reviews, and sends verdicts, all through backend procedures
 * whose generated types give the shapes used by the screens.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { bustMarketplaceAggregate } from '../merchants/merchants-service'

type Functions = Database['public']['Functions']
export type ListingQueueEntry = Functions['list_pending_listing_reviews']['Returns'][number]
/**
 * Leaves out the null that `getListingReview` can return, so holders of this type have a review
 * that is still open.
 */
export type ListingReview = NonNullable<Functions['get_listing_review']['Returns']>

/**
 * Exactly one kind is sent: a decision per product, or one reason for rejecting everything.
 */
export type ListingDecision =
  | { itemDecisions: { product_id: string; status: 'approved' | 'rejected'; reason?: string }[] }
  | { decisionReason: string }

export const listPendingListingReviews = async () =>
  unwrap(await backendClient.rpc('list_pending_listing_reviews'))

export const listingQueueQuery = queryOptions({
  queryKey: ['operator', 'listing-queue'],
  queryFn: listPendingListingReviews,
})

/** Null once it has been decided. */
export const getListingReview = async (id: string) =>
  unwrap(await backendClient.rpc('get_listing_review', { p_review_id: id }))

export const listingReviewQuery = (id: string) =>
  queryOptions({
    queryKey: ['operator', 'listing-review', id],
    // With no `gcTime`, the review leaves the cache once nothing uses it, so opening it again
    // loads it afresh.
    queryFn: () => getListingReview(id),
    gcTime: 0,
  })

/** The procedure also moves the store's standing, audits the decision and mails the merchant. */
export async function reviewMerchantListing(id: string, decision: ListingDecision) {
  const verdict =
    'itemDecisions' in decision
      ? { p_item_decisions: decision.itemDecisions }
      : { p_reject_all: true, p_decision_reason: decision.decisionReason }
  const outcome = unwrap(await backendClient.rpc('review_merchant_listing', { p_review_id: id, ...verdict }))
  // Runs only after the verdict has gone through, and is awaited before the caller gets the
  // outcome.
  await bustMarketplaceAggregate()
  return outcome
}
