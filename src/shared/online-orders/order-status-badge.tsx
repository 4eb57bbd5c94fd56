/*
 * Shows an order or payment status as a coloured badge, with the caller choosing the palette that
 * fits the kind of status.
 */
import { getOrderStatusLabel } from '@/services/online-orders/order-statuses'
import { StatusBadge, type Tone } from '@/ui/badge'

/**
 * Partial, because a status may come without a colour; its badge then gets no tone.
 */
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

interface OrderStatusBadgeProps {
  value: string | null
  palette: Palette
  /** Whose status it is, where it may be collected. */
  order?: { fulfillment_method: string | null }
}

export function OrderStatusBadge({ value, palette, order }: OrderStatusBadgeProps) {
  // `null` and an empty string both count as pending.
  const status = value || 'pending'
  return <StatusBadge tone={palette[status]}>{getOrderStatusLabel(status, order)}</StatusBadge>
}
