/*
 * Shows a seller what stands between their products and the marketplace. One status query feeds
 * the whole view: it decides whether the store is live, whether a review is running, and what the
 * delivery checklist receives. Before going live the review concerns the store's listing as a
 * whole; afterwards it concerns the rejected products alone.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { type ListingReviewStatus, listingStatusQuery } from '@/services/online-store/listing-review'
import { QueryState } from '@/shared/lists/query-state'
import { RejectedProductsNotice } from '@/shared/marketplace/rejected-products-notice'
import { SubmitListingButton } from '@/shared/marketplace/submit-listing-button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { DeliverySetupCard } from './delivery-setup-card'

/**
 * An empty rejected list gives the first-time wording and no notice. With one or more, the notice
 * lists them and the button speaks of resubmitting, while isLive changes just the advice inside
 * the notice.
 */
function Submission({
  rejected,
  isLive,
}: {
  rejected: ListingReviewStatus['rejected_items']
  isLive: boolean
}) {
  const label = rejected.length > 0 ? 'Resubmit products for review' : 'Submit products for review'
  return (
    <div className="flex flex-col gap-4">
      {rejected.length > 0 && (
        <RejectedProductsNotice products={rejected}>
          {isLive
            ? 'Shoppers see your other products. Fix these under Inventory, then resubmit them for review.'
            : 'Fix these products, then resubmit for review.'}
        </RejectedProductsNotice>
      )}
      <SubmitListingButton variant="primary" className="self-start" label={label} />
    </div>
  )
}

/** What a seller has yet to do to sell: the review of their products, their place, prices and hours. */
export function ListingReviewCard() {
  const query = useQuery(listingStatusQuery(useStoreId()))
  return (
    <QueryState query={query} loading={null} errorTitle="Failed to load your listing status">
      {(status) => {
        // Any status other than pending_approval counts as live here, so a new status that is not
        // live must be added to this test.
        const isLive = status.marketplace_status !== 'pending_approval'
        const { rejected_items: rejected } = status
        // A live store is under review as soon as one rejected product is. With three rejected and
        // one of them in review, the notice replaces the submit button for all three. Before that,
        // the listing's own status decides.
        const isUnderReview = isLive
          ? rejected.some((item) => item.is_under_review)
          : status.listing_status === 'pending'
        // A live store with no rejected products skips both the warning and the review card, which
        // leaves the delivery checklist, and that draws nothing either once its steps are done.
        return (
          <>
            {!isLive && (
              <Notice tone="warning" title="Your store isn't live yet">
                You've been approved to join the marketplace. Submit your products for review to go live.
              </Notice>
            )}
            {(!isLive || rejected.length > 0) && (
              <Card
                title="Product listing review"
                description={
                  isLive
                    ? 'The marketplace sells these products once it has approved them.'
                    : 'Submit your catalog so the marketplace can review it before you go live.'
                }
                actions={
                  <IconButton
                    label="Refresh"
                    icon={<RefreshCw />}
                    busy={query.isFetching}
                    onClick={() => query.refetch()}
                  />
                }
              >
                {isUnderReview ? (
                  <Notice>Your products are under review. We'll let you know once they're approved.</Notice>
                ) : (
                  <Submission rejected={rejected} isLive={isLive} />
                )}
              </Card>
            )}
            <DeliverySetupCard status={status} />
          </>
        )
      }}
    </QueryState>
  )
}
