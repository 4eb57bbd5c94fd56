import { asSentence } from '@/foundation/text/words'
import { Notice } from '@/ui/notice'
import { SubmitListingButton } from './submit-listing-button'
import { useRejectedProducts } from './use-rejected-products'

/** Tells why the marketplace doesn't sell this product, and lets the seller send it again. */
export function RejectedProductNotice({ productId }: { productId: string }) {
  const rejected = useRejectedProducts().find(({ product_id }) => product_id === productId)
  if (!rejected) return null
  if (rejected.is_under_review) {
    return <Notice title="Under review by the marketplace">It goes on sale once it has been approved.</Notice>
  }
  return (
    <Notice
      tone="danger"
      title="The marketplace doesn't sell this product"
      action={<SubmitListingButton size="sm" label="Send for review" />}
    >
      {`${asSentence(rejected.reason || 'It needs changes')} Save your changes, then send it for review again.`}
    </Notice>
  )
}
