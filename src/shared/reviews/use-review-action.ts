/*
 * Sends a decision on a review for the current store, then invalidates the queries under `reviews`
 * and reports the outcome in a toast. The list, the product panel and the dialog thus need no
 * refresh of their own.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { ProductReviewsService } from '@/services/reviews/product-reviews-service'

export interface ReviewAction {
  id: string
  verb: 'approve' | 'reject' | 'delete'
  /**
   * Passed on when moderating; a deletion leaves it out.
   */
  reason?: string
}

const OUTCOMES = {
  approve: { title: 'Review approved', description: 'It is now visible publicly.' },
  reject: { title: 'Review rejected', description: 'It will not appear on the storefront.' },
  delete: { title: 'Review deleted' },
}

/** Approves, rejects or deletes a review. `brief` toasts say nothing of where it is shown. */
export function useReviewAction({ brief = false } = {}) {
  return useStoreMutation({
    // Deleting has a call of its own, while the other two verbs set a status: “approve” becomes
    // “approved” and “reject” becomes “rejected”.
    mutationFn: async (storeId, { id, verb, reason }: ReviewAction) => {
      if (verb === 'delete') await ProductReviewsService.delete(storeId, id)
      else
        await ProductReviewsService.moderate(
          storeId,
          id,
          verb === 'approve' ? 'approved' : 'rejected',
          reason,
        )
    },
    invalidates: [['reviews']],
    // `brief` gives the title alone, for places where the description's word on visibility would
    // not hold or is not wanted.
    successToast: (_, { verb }) => (brief ? OUTCOMES[verb].title : OUTCOMES[verb]),
    errorToast: (_, { verb }) => ({
      title: 'Error',
      description: `${brief ? 'Could not' : 'Failed to'} ${verb} review.`,
    }),
  })
}
