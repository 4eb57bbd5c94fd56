import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount, plural } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { listingStatusQuery, submitMarketplaceListing } from './seller-service'

function Submission({
  rejected,
}: {
  rejected: { product_id: string; name: string; reason: string | null }[]
}) {
  const submit = useStoreMutation({
    mutationFn: submitMarketplaceListing,
    invalidates: [['listing-status']],
    successToast: 'Products submitted for review',
    errorToast: 'Submit failed',
  })
  const label = rejected.length > 0 ? 'Resubmit products for review' : 'Submit products for review'
  return (
    <div className="flex flex-col gap-4">
      {rejected.length > 0 && (
        <Notice
          tone="danger"
          title={`${formatCount(rejected.length, 'product')} ${plural(rejected.length, 'needs', 'need')} changes`}
        >
          <ul className="my-1 max-h-64 list-inside list-disc overflow-y-auto">
            {rejected.map(({ product_id, name, reason }) => (
              <li key={product_id}>
                {name}: {reason || 'Needs changes'}
              </li>
            ))}
          </ul>
          Fix these products, then resubmit for review.
        </Notice>
      )}
      <Button
        variant="primary"
        className="self-start"
        busy={submit.isPending}
        onClick={() => submit.mutate()}
      >
        {submit.isPending ? 'Submitting…' : label}
      </Button>
    </div>
  )
}

/** Shown until a newly approved seller's listing has passed. */
export function ListingReviewCard() {
  const query = useQuery(listingStatusQuery(useStoreId()))
  return (
    <QueryState query={query} loading={null} errorTitle="Failed to load your listing status">
      {({ marketplace_status, listing_status, rejected_items }) =>
        marketplace_status === 'pending_approval' && (
          <>
            <Notice tone="warning" title="Your store isn't live yet">
              You've been approved to join the marketplace. Submit your products for review to go live, and
              say below where you are paid.
            </Notice>
            <Card
              title="Product listing review"
              description="Submit your catalog so the marketplace can review it before you go live."
              actions={
                <IconButton
                  label="Refresh"
                  icon={<RefreshCw />}
                  busy={query.isFetching}
                  onClick={() => query.refetch()}
                />
              }
            >
              {listing_status === 'pending' ? (
                <Notice>Your products are under review. We'll let you know once they're approved.</Notice>
              ) : (
                <Submission rejected={rejected_items} />
              )}
            </Card>
          </>
        )
      }
    </QueryState>
  )
}
