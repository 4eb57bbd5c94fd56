/*
 * Lists the refunds of an order itself, then those of each return that has one. Both kinds go
 * through the same RefundList, which is told the owner by either the order's id or the return's.
 */
import { useQuery } from '@tanstack/react-query'
import { type OnlineOrder, orderReturnsQuery } from '@/services/online-orders/online-orders-service'
import { RefundList } from '@/shared/refunds/refund-list'
import { Button } from '@/ui/button'
import { ReturnLink } from './return-link'

interface OrderRefundsProps {
  order: OnlineOrder
  mayHandle: boolean
  onRefundPart: () => void
}

/** The money that an order and its returns give back. */
export function OrderRefunds({ order, mayHandle, onRefundPart }: OrderRefundsProps) {
  const { data: returns = [] } = useQuery(orderReturnsQuery(order))
  const refundedReturns = returns.filter(({ has_refund }) => has_refund)
  // Matches "refunded" as well as "partially_refunded". Without a payment status it is undefined,
  // which counts as no.
  const isRefunded = order.payment_status?.endsWith('refunded')
  // Stands after the query, since hooks must run on every render. Until the returns have loaded,
  // an order without a refund of its own shows nothing.
  if (!isRefunded && refundedReturns.length === 0) return null
  // Another part can be refunded just while the status is "partially_refunded" and a payment date
  // is known.
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-semibold text-ink">Refunds</h3>
        {mayHandle && order.payment_status === 'partially_refunded' && order.paid_at && (
          <Button size="sm" onClick={onRefundPart}>
            Refund another part
          </Button>
        )}
      </div>
      {isRefunded && <RefundList owner={{ online_order_id: order.id }} />}
      {refundedReturns.map(({ id, return_number }) => (
        <div key={id} className="flex flex-col gap-1">
          <p className="text-ink-soft">
            For <ReturnLink id={id} return_number={return_number} />:
          </p>
          <RefundList owner={{ return_id: id }} />
        </div>
      ))}
    </section>
  )
}
