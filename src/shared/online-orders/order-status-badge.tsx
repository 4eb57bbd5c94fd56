import { getOrderStatusLabel } from '@/services/online-orders/order-statuses'
import { StatusBadge, type Tone } from '@/ui/badge'

type Palette = Partial<Record<string, Tone>>

export const ORDER_STATUS_COLORS: Palette = {
  pending: 'warning',
  confirmed: 'brand',
  processing: 'brand',
  shipped: 'brand',
  delivered: 'success',
  cancelled: 'danger',
}
export const PAYMENT_STATUS_COLORS: Palette = {
  pending: 'warning',
  paid: 'success',
  failed: 'danger',
  refunded: 'neutral',
  partially_refunded: 'warning',
}

export function OrderStatusBadge({ value, palette }: { value: string | null; palette: Palette }) {
  const status = value || 'pending'
  return <StatusBadge tone={palette[status]}>{getOrderStatusLabel(status)}</StatusBadge>
}
