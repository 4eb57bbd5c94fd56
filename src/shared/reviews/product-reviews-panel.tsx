/*
 * Shows the reviews of one product, with their average and number, and lets staff moderate them in
 * place. `ProductReviewsPanel` runs the query and hands each row to a `ReviewEntry`, which sends
 * approvals, rejections and deletions through `useReviewAction`. No reason is asked for when
 * rejecting here, unlike in `ReviewDetailDialog`.
 */
import { useQuery } from '@tanstack/react-query'
import { Star } from 'lucide-react'
import { formatTimeAgo } from '@/foundation/locale/dates'
import { type ProductReview, productReviewsQuery } from '@/services/reviews/product-reviews-service'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { StatCard } from '@/ui/stat-card'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ReviewStatusBadge } from './review-status-badge'
import { StarRating } from './star-rating'
import { useReviewAction } from './use-review-action'

/**
 * Offers the moves that would change something: an approved review can be rejected, a rejected one
 * approved, and one with another status either. Delete is there in all cases.
 */
function ReviewEntry({ review }: { review: ProductReview }) {
  const { id, status } = review
  // Each entry has its own mutation, so a pending action disables the buttons of this review and
  // leaves the others usable.
  const { mutate, isPending } = useReviewAction({ brief: true })
  // `dialog` has to stay in the markup below, as it is what shows the question that `confirm`
  // asks.
  const { confirm, dialog } = useConfirmDialog()

  // Waits for the answer and sends nothing unless it is yes.
  async function askToDelete() {
    const isConfirmed = await confirm({
      title: 'Delete review',
      message: 'Shoppers no longer see it.',
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) mutate({ id, verb: 'delete' })
  }

  return (
    <li className="flex flex-col gap-1.5 rounded-lg border border-line p-3 text-sm">
      <div className="flex flex-wrap items-center gap-2">
        <StarRating rating={review.rating} />
        <span className="font-medium text-ink">{review.customer_name}</span>
        <ReviewStatusBadge status={status} />
        {review.verified_purchase && <Badge tone="success">Verified</Badge>}
      </div>
      {review.title && <p className="font-medium text-ink">{review.title}</p>}
      {review.body && <p className="line-clamp-3 text-ink-soft">{review.body}</p>}
      <div className="flex flex-wrap items-center gap-2">
        <span className="me-auto text-ink-faint text-xs">{formatTimeAgo(review.created_at)}</span>
        {status !== 'approved' && (
          <Button
            data-deliberate
            size="sm"
            disabled={isPending}
            onClick={() => mutate({ id, verb: 'approve' })}
          >
            Approve
          </Button>
        )}
        {status !== 'rejected' && (
          <Button
            data-deliberate
            size="sm"
            disabled={isPending}
            onClick={() => mutate({ id, verb: 'reject' })}
          >
            Reject
          </Button>
        )}
        <Button size="sm" variant="ghost" disabled={isPending} onClick={askToDelete}>
          Delete
        </Button>
      </div>
      {dialog}
    </li>
  )
}

export function ProductReviewsPanel({ storeId, productId }: { storeId: string; productId: string }) {
  // The store and the product both go into the query, so another product brings its own reviews.
  const query = useQuery(productReviewsQuery(storeId, productId))
  // The rows and the summary arrive together, but the summary may be missing, and then the two
  // cards are left out. The average is shown in two ways: 4.46 reads “4.5” and is rounded to 4 for
  // the stars, since `StarRating` draws no halves.
  return (
    <QueryState
      query={query}
      loading={<ListRowsSkeleton rows={3} />}
      errorTitle="Failed to load product reviews"
      empty={
        <EmptyState
          icon={<Star />}
          title="No reviews yet"
          description="When customers leave reviews for this product, they will appear here for you to moderate."
        />
      }
    >
      {({ rows, summary }) => (
        <div className="flex flex-col gap-3">
          {summary && (
            <div className="grid grid-cols-2 gap-3">
              <StatCard
                label="Approved average"
                value={summary.average_rating.toFixed(1)}
                detail={<StarRating rating={Math.round(summary.average_rating)} />}
              />
              <StatCard label="Total approved" value={summary.total_reviews} />
            </div>
          )}
          <ul className="flex flex-col gap-3">
            {rows.map((review) => (
              <ReviewEntry key={review.id} review={review} />
            ))}
          </ul>
        </div>
      )}
    </QueryState>
  )
}
