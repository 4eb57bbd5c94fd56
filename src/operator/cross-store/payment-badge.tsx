import { OrderStatusBadge } from '@/shared/online-orders/order-status-badge'

/** Whatever is neither paid nor pending stands out. */
export function PaymentBadge({ status }: { status: string | null }) {
  const palette = { [status ?? '']: 'danger', paid: 'success', pending: 'warning' } as const
  return <OrderStatusBadge value={status} palette={palette} />
}
