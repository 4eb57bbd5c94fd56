/*
 * Lists the rejected products with their reasons in one notice, while the caller supplies the
 * advice below the list and the button. It has no check for an empty list, so callers make it
 * first, as FirstReviewNotice does. Product ids serve as keys and must not repeat.
 */
import type { ReactNode } from 'react'
import { formatCount, plural } from '@/foundation/text/plural'
import type { ListingReviewStatus } from '@/services/online-store/listing-review'
import { Notice } from '@/ui/notice'

interface RejectedProductsNoticeProps {
  products: ListingReviewStatus['rejected_items']
  action?: ReactNode
  children: ReactNode
}

/** What the marketplace asks a seller to change, product by product. */
export function RejectedProductsNotice({ products, action, children }: RejectedProductsNoticeProps) {
  return (
    <Notice
      tone="danger"
      title={`${formatCount(products.length, 'product')} ${plural(products.length, 'needs', 'need')} changes`}
      action={action}
    >
      <ul className="my-1 max-h-64 list-inside list-disc overflow-y-auto">
        {products.map(({ product_id, name, reason }) => (
          <li key={product_id}>
            {name}: {reason || 'Needs changes'}
          </li>
        ))}
      </ul>
      {children}
    </Notice>
  )
}
