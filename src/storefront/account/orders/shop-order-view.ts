/*
 * Turns an order row from the backend into the shape that the order components render, and picks
 * the label and tone of its statuses. The mapper formats dates, joins texts and fills in
 * fallbacks, so the components need not know the column names. The view type is taken from the
 * mapper's result, and the status helpers work on values of that view.
 */
import type { Database } from '@/foundation/backend/database'
import { formatStoreDate } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { itemNameOf } from '@/services/online-orders/item-name'
import type { Tone } from '@/ui/badge'

type ShopperOrder = Database['public']['Functions']['get_shopper_orders']['Returns'][number]
type StatusStyle = { label: string; tone: Tone }

/**
 * Any string can come in as a key, so a lookup may find nothing. The helpers below supply the
 * fallback.
 */
const ORDER_STATUS_STYLES: Record<string, StatusStyle> = {
  delivered: { label: 'Delivered', tone: 'success' },
  shipped: { label: 'In Transit', tone: 'brand' },
  processing: { label: 'Processing', tone: 'warning' },
  confirmed: { label: 'Confirmed', tone: 'brand' },
  cancelled: { label: 'Cancelled', tone: 'danger' },
}
const PAYMENT_STATUS_STYLES: Record<string, StatusStyle> = {
  paid: { label: 'Paid', tone: 'success' },
  pending: { label: 'Pending', tone: 'warning' },
  failed: { label: 'Failed', tone: 'danger' },
  refunded: { label: 'Refunded', tone: 'brand' },
  partially_refunded: { label: 'Partially refunded', tone: 'brand' },
}

/**
 * Pickup is tested before the table: a shipped order reads "Ready for Pickup" if it is collected
 * and "In Transit" if it is sent. A status that isn't listed shows as a neutral "Pending".
 */
export const orderStatusStyle = ({
  status,
  pickup,
}: Pick<ShopOrderView, 'status' | 'pickup'>): StatusStyle =>
  pickup && status === 'shipped'
    ? { label: 'Ready for Pickup', tone: 'brand' }
    : (ORDER_STATUS_STYLES[status] ?? { label: 'Pending', tone: 'neutral' })

export const paymentStatusStyle = (status: string): StatusStyle =>
  PAYMENT_STATUS_STYLES[status] ?? { label: 'Unknown', tone: 'neutral' }

/** The address may be stored as an object, as JSON text or as plain text. */
export function deliveryAddressOf(stored: unknown): string {
  // JSON text is parsed and goes through the function again, so `{"street":"Hill Road
  // 4","city":"Nairobi"}` ends as "Hill Road 4, Nairobi".
  if (typeof stored === 'string') {
    try {
      return deliveryAddressOf(JSON.parse(stored))
    } catch {
      // Text that isn't JSON makes the parser throw, and is then taken as the address itself.
      return stored || 'N/A'
    }
  }
  // `Object(null)` and `Object(undefined)` give an empty object, so an order without an address
  // reaches "N/A" instead of throwing here.
  const { address, address_line1, line1, street, city }: Record<string, unknown> = Object(stored)
  // The first filled street field wins, and missing parts leave no stray comma: a city alone gives
  // just "Nairobi".
  return [address || address_line1 || line1 || street, city].filter(Boolean).join(', ') || 'N/A'
}

/**
 * `extras` starts from the total and takes off quantity times unit price for each item: a total of
 * 1150 with 2 items at 500 leaves 150. Optional dates use `&&`, so a missing one passes through
 * unformatted.
 */
export const toShopOrderView = (order: ShopperOrder) => ({
  id: order.id,
  orderNumber: order.order_number,
  items: order.items.map((item) => ({
    id: item.id,
    productId: item.product_id,
    variantId: item.variant_id,
    name: itemNameOf(item.product_name, item.variant_name),
    quantity: item.quantity,
    price: item.unit_price,
    returnable: item.returnable_quantity,
  })),
  /** Until when something can still be sent back, where the store has a limit. */
  lastReturnDay: order.last_return_day && formatStoreDate(order.last_return_day),
  returns: order.returns,
  total: order.total_amount,
  refunded: order.refunded_amount,
  refundToSend: order.refund_to_send,
  /** What the total holds besides the items. */
  extras: roundToCents(
    order.items.reduce((rest, { quantity, unit_price }) => rest - quantity * unit_price, order.total_amount),
  ),
  status: order.order_status,
  paymentStatus: order.payment_status,
  isPaid: order.is_paid,
  /** It was left at the payment, and lapses without one. */
  awaitsPayment: order.awaits_payment,
  isReviewed: order.is_reviewed,
  orderDate: formatStoreDate(order.created_at),
  deliveryDate: order.delivered_at && formatStoreDate(order.delivered_at),
  estimatedDelivery: order.estimated_delivery,
  tracking: [order.carrier, order.tracking_number].filter(Boolean).join(' · '),
  store: order.store_name || 'Unknown Store',
  storeSlug: order.store_code || order.store_id,
  storeImage: order.logo_url,
  isStoreClosed: order.is_store_closed,
  deliveryAddress: deliveryAddressOf(order.shipping_address),
  pickup: order.pickup,
  paymentMethod: order.payment_method,
  storeNotes: order.store_notes.map(({ id, body, created_at }) => ({
    id,
    body,
    date: formatStoreDate(created_at),
  })),
})

/**
 * Follows the mapper, so a field added or renamed there changes this type as well.
 */
export type ShopOrderView = ReturnType<typeof toShopOrderView>
