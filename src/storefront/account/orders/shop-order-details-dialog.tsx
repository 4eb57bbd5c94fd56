import { useState } from 'react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { OrderFacts, OrderParts, OrderSection, REVIEWED } from './order-parts'
import { OrderReviewForm, useOrderReviewForm } from './order-review-form'
import type { ShopOrderView } from './shop-order-view'

interface ShopOrderDetailsDialogProps {
  order: ShopOrderView
  /** Set by links that lead to the order. */
  opensAt?: 'order' | 'review'
}

/** The "View Details" button of an order, with its dialog. */
export function ShopOrderDetailsDialog({ order, opensAt }: ShopOrderDetailsDialogProps) {
  const [isOpen, setOpen] = useState(opensAt !== undefined)
  const review = useOrderReviewForm(order.id)
  return (
    <>
      <Button onClick={() => setOpen(true)}>View Details</Button>
      <Dialog
        open={isOpen}
        onClose={() => setOpen(false)}
        title="Order Details"
        description={order.orderNumber}
        bodyClassName="flex flex-col gap-7"
      >
        {/* Takes the first focus, which would otherwise scroll down to the review. */}
        <div data-autofocus={opensAt !== 'review' || undefined} tabIndex={-1} className="outline-none">
          <OrderFacts order={order} />
        </div>
        <OrderParts order={order} />
        {order.status === 'delivered' && (
          <OrderSection title="Rate Your Experience">
            <div data-autofocus={opensAt === 'review' || undefined} tabIndex={-1} className="outline-none">
              {order.isReviewed ? <p>{REVIEWED}</p> : <OrderReviewForm form={review} />}
            </div>
          </OrderSection>
        )}
      </Dialog>
    </>
  )
}
