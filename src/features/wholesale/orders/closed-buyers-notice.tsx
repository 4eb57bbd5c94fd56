/*
 * Warns above the order list about closed buyers whose orders are still to ship.
 */
import { isOrderToShip } from '@/services/wholesale/is-order-to-ship'
import type { B2BPurchaseOrder } from '@/services/wholesale/orders-service'
import { Notice } from '@/ui/notice'

/** Names the suspended buyers that still wait for goods. */
export function ClosedBuyersNotice({ orders }: { orders: B2BPurchaseOrder[] }) {
  const openOrders = orders.filter((order) => order.is_buyer_closed && isOrderToShip(order))
  // The set leaves one notice per name, so two open orders of one buyer warn once and names work
  // as keys.
  return [...new Set(openOrders.map((order) => order.buyer_name ?? order.po_number))].map((name) => (
    <Notice key={name} tone="warning" title={`${name} is closed`}>
      The platform has suspended this buyer’s store. Ask the buyer before you ship goods that aren’t paid for.
    </Notice>
  ))
}
