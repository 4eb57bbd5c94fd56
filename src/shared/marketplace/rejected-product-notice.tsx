/*
 * Looks one product up among the store's rejected items and explains its state on that product's
 * page. It shows nothing for a product that isn't listed there, and offers no button while the
 * product is under review.
 */
import { asSentence } from '@/foundation/text/words'
import { Notice } from '@/ui/notice'
import { SubmitListingButton } from './submit-listing-button'
import { useRejectedProducts } from './use-rejected-products'

/** Tells why the marketplace doesn't sell this product, and lets the seller send it again. */
export function RejectedProductNotice({ productId }: { productId: string }) {
  const rejectedProduct = useRejectedProducts().find(({ product_id }) => product_id === productId)
  if (!rejectedProduct) return null
  if (rejectedProduct.is_under_review) {
    return <Notice title="Under review by the marketplace">It goes on sale once it has been approved.</Notice>
  }
  // The button is given no form values, which is why the text asks to save first. An empty reason
  // falls back to the general one.
  return (
    <Notice
      tone="danger"
      title="The marketplace doesn't sell this product"
      action={<SubmitListingButton size="sm" label="Send for review" />}
    >
      {`${asSentence(rejectedProduct.reason || 'It needs changes')} Save your changes, then send it for review again.`}
    </Notice>
  )
}
