/*
 * Shows one review in full and lets staff with the right permission approve, reject or delete it.
 * Approving takes one press, deleting asks for confirmation, and rejecting takes two steps, with a
 * field for a reason in between. The three share one mutation, so while one runs the footer's
 * buttons are disabled, and each closes the dialog once it succeeds. Attached pictures appear only
 * if their address begins with http or https.
 */
import { useState } from 'react'
import * as z from 'zod'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatTimeAgo } from '@/foundation/locale/dates'
import type { ListedReview } from '@/services/reviews/product-reviews-service'
import { TextareaField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { DraftDialog } from '@/ui/draft-dialog'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ReviewStatusBadge } from './review-status-badge'
import { StarRating } from './star-rating'
import { useReviewAction } from './use-review-action'

/**
 * An empty string passes, because the reason is optional.
 */
const schema = z.object({ reason: z.string() })

export function ReviewDetailDialog({ review, onClose }: { review: ListedReview; onClose: () => void }) {
  // `product` can be missing, as for a review of a whole order, and its box is then left out.
  const { id, status, product } = review
  // Only a product's page shows reviews.
  const action = useReviewAction({ brief: !review.product_id })
  const { confirm, dialog } = useConfirmDialog()
  // Set by the first press on Reject: the reason field appears, and “Confirm reject” takes the
  // place of Reject and Approve. Nothing here sets it back, so closing the dialog is the way out.
  const [isRejecting, setIsRejecting] = useState(false)
  // Without this permission the dialog is for reading: Delete, Reject and Approve are not
  // rendered, and as Reject is what opens the reason field, that stays away too.
  const mayAnswer = usePermissions().mayDo('answer_customers')
  // Passed with each call, so the dialog closes on success alone. After a failure it stays open,
  // with the typed reason still in the field.
  const thenClose = { onSuccess: onClose }
  const form = useZodForm({
    schema,
    defaultValues: { reason: '' },
    // `mutateAsync` returns a promise, unlike `mutate`, so the form can wait for the outcome and
    // `isSending` can cover the request. A reason left blank is sent as an empty string.
    onSubmit: ({ reason }) => action.mutateAsync({ id, verb: 'reject', reason }, thenClose),
  })
  // Shoppers supply these addresses.
  const pictures = (review.media_urls ?? []).filter((url) => /^https?:\/\//i.test(url))
  // Covers Close as well, so that the footer offers no way to leave while a request is under way.
  const disabled = action.isPending

  // Resolves to a plain yes or no before anything is sent. On no, the review's dialog stays open
  // as it was.
  async function askToDelete() {
    const isConfirmed = await confirm({
      title: 'Delete review',
      message: 'Shoppers no longer see it.',
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) action.mutate({ id, verb: 'delete' }, thenClose)
  }

  // `unsaved` follows the reason field, the one input here, so the draft counts as changed once a
  // reason has been typed. A review with neither title nor body gets a sentence in place of its
  // text, while one with just a title shows that alone.
  return (
    <DraftDialog
      isSending={form.isSending}
      unsaved={form.formState.isDirty}
      title="Review"
      description={`Submitted ${formatTimeAgo(review.created_at)}`}
      onClose={onClose}
      bodyClassName="flex flex-col gap-4 text-sm"
      footer={
        <>
          {mayAnswer && (
            <Button
              variant="ghost"
              className="text-danger-ink sm:me-auto"
              disabled={disabled}
              onClick={askToDelete}
            >
              Delete
            </Button>
          )}
          <Button disabled={disabled} onClick={onClose}>
            Close
          </Button>
          {mayAnswer && status !== 'rejected' && !isRejecting && (
            <Button disabled={disabled} onClick={() => setIsRejecting(true)}>
              Reject
            </Button>
          )}
          {isRejecting && (
            <Button variant="danger" disabled={disabled} onClick={() => form.submit()}>
              Confirm reject
            </Button>
          )}
          {mayAnswer && status !== 'approved' && !isRejecting && (
            <Button
              variant="primary"
              disabled={disabled}
              onClick={() => action.mutate({ id, verb: 'approve' }, thenClose)}
            >
              Approve
            </Button>
          )}
        </>
      }
    >
      <div className="flex flex-wrap items-center gap-2">
        <StarRating rating={review.rating} size="lg" />
        <span className="font-semibold text-ink">{review.rating.toFixed(1)}</span>
        <ReviewStatusBadge status={status} />
        {review.verified_purchase && <Badge tone="success">Verified purchase</Badge>}
      </div>
      {product && (
        <div className="flex items-center gap-3 rounded-lg bg-canvas p-3">
          {product.image && <img src={product.image} alt="" className="size-12 rounded-md object-cover" />}
          <div>
            <p className="text-ink-faint text-xs">Product</p>
            <p className="font-medium text-ink">{product.name}</p>
          </div>
        </div>
      )}
      {!review.product_id && (
        <p className="text-ink-soft">
          It is about an order of several products, so no product’s page shows it.
        </p>
      )}
      <div className="break-words">
        {review.title && <h3 className="font-semibold text-ink">{review.title}</h3>}
        <p className="whitespace-pre-wrap text-ink-soft">
          {review.body || (!review.title && 'No written feedback provided.')}
        </p>
      </div>
      {pictures.length > 0 && (
        <section className="grid grid-cols-3 gap-2">
          <h3 className="col-span-3 font-medium text-ink">Attached media</h3>
          {pictures.map((url, index) => (
            <a key={url} href={url} target="_blank" rel="noopener noreferrer">
              <img
                src={url}
                alt={`Attachment ${index + 1}`}
                className="aspect-square w-full rounded-lg object-cover"
              />
            </a>
          ))}
        </section>
      )}
      <DetailList
        items={[
          { label: 'Reviewer', value: review.customer_name },
          { label: 'Helpful votes', value: String(review.helpful_count ?? 0) },
        ]}
      />
      {status === 'rejected' && review.rejection_reason && (
        <Notice tone="danger" title="Rejection reason">
          {review.rejection_reason}
        </Notice>
      )}
      {isRejecting && (
        <TextareaField
          form={form}
          name="reason"
          label="Reason for rejection (optional)"
          placeholder="Optional — may be shown to the customer."
          autoFocus
        />
      )}
      {dialog}
    </DraftDialog>
  )
}
