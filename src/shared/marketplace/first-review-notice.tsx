/*
 * Shows a notice while the store's own status is 'pending_approval', and nothing otherwise. The
 * listing status then picks one of three texts: wait, fix the rejected products, or submit for the
 * first time.
 */
import { Notice } from '@/ui/notice'
import { RejectedProductsNotice } from './rejected-products-notice'
import { SubmitListingButton } from './submit-listing-button'
import { useListingStatus } from './use-listing-status'

/** For a store that the marketplace has yet to let in: its products are marked as online all the same. */
export function FirstReviewNotice() {
  const status = useListingStatus()
  // An undefined status ends here too, so nothing flashes up before the status has been read.
  if (status?.marketplace_status !== 'pending_approval') return null
  // Checked before the rejected items: while a listing is pending, the seller is told to wait,
  // even if some items are still listed as rejected.
  if (status.listing_status === 'pending') {
    return (
      <Notice title="Your products are under review">
        Shoppers find them once the marketplace has approved them.
      </Notice>
    )
  }
  if (status.rejected_items.length > 0) {
    return (
      <RejectedProductsNotice
        products={status.rejected_items}
        action={<SubmitListingButton size="sm" label="Resubmit products for review" />}
      >
        Fix these under Inventory, then resubmit them. Shoppers find your store once the marketplace has
        approved one.
      </RejectedProductsNotice>
    )
  }
  // Neither pending nor rejected: nothing awaits review, so the seller is asked to submit.
  return (
    <Notice
      tone="warning"
      title="Shoppers can't find your products yet"
      action={<SubmitListingButton size="sm" label="Submit products for review" />}
    >
      The marketplace reviews what you have put online before it sells it.
    </Notice>
  )
}
