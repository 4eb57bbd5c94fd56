/*
 * Two selects that show an order's status and its payment status, and pass a choice on to the
 * moves they are given. They save nothing themselves.
 */
import type { OnlineOrder } from '@/services/online-orders/online-orders-service'
import { ORDER_STATUSES, PAYMENT_STATUSES, statusOptions } from '@/services/online-orders/order-statuses'
import { Select } from '@/ui/select'

/**
 * Shared by both selects. While busyId names an order, its selects are locked, and those of other
 * orders stay usable.
 */
export interface OrderMoves {
  mayHandle: boolean
  isShippedByMarketplace: boolean
  /** The order that is being saved. */
  busyId: string | undefined
  moveOrder: (order: OnlineOrder, choice: string) => unknown
  movePayment: (order: OnlineOrder, choice: string) => unknown
}

interface StatusSelectProps {
  order: OnlineOrder
  moves: OrderMoves
  /** Unless it stands in a row of its order. */
  label?: string
}

/** Moves an order on: the next step asks what to tell the customer. */
export function OrderStatusSelect({ order, moves, label }: StatusSelectProps) {
  // Options are built for this order, as a status can be worded differently for it. When the
  // marketplace ships, the select is locked even for those who may handle orders.
  return (
    <Select
      size="sm"
      className="min-w-30"
      aria-label={label ?? `Order status for ${order.order_number}`}
      options={statusOptions(ORDER_STATUSES, order)}
      value={order.order_status ?? 'pending'}
      disabled={!moves.mayHandle || moves.isShippedByMarketplace || moves.busyId === order.id}
      savesAtOnce
      onValueChange={(status) => moves.moveOrder(order, status)}
    />
  )
}

/**
 * Stays usable when the marketplace ships. A missing status is shown as "pending".
 */
export function PaymentStatusSelect({ order, moves, label }: StatusSelectProps) {
  return (
    <Select
      size="sm"
      className="min-w-28"
      aria-label={label ?? `Payment status for ${order.order_number}`}
      options={statusOptions(PAYMENT_STATUSES)}
      value={order.payment_status ?? 'pending'}
      disabled={!moves.mayHandle || moves.busyId === order.id}
      savesAtOnce
      onValueChange={(status) => moves.movePayment(order, status)}
    />
  )
}
