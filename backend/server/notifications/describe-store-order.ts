/*
 * Gathers what a store is told about one order: its number, total, news and blocks of facts. The
 * database returns the order as a single object, and the helpers turn its codes into labels and
 * drop what has no value. The blocks come out in reading order, with remarks first, then the goods
 * and payment, then the customer and the handover.
 */
import { getOrderStatusLabel } from '../../../src/services/online-orders/order-statuses.ts'
import type { Queries } from '../database/database.ts'
import { type MailedOrder, orderLines } from '../messages/order-details.ts'

/**
 * The shape of the object that `app.order_for_store` returns. The total is already text, so
 * nothing is calculated with it here.
 */
interface StoreOrder extends MailedOrder {
  total: string
  status: string
  payment: string
  buyer: string | null
  email: string | null
  phone: string | null
  method: 'delivery' | 'pickup' | null
  is_shipped_by_marketplace: boolean
  has_pickup_address: boolean
  address: string
  expected: string | null
  is_first: boolean
  is_abandoned: boolean
}

/** What a change of status has come to. After a partial refund the order still goes on its way. */
function newsOf({ status, payment, method }: StoreOrder): string {
  // A cancelled order that was refunded is reported as cancelled only. A shipped one that was
  // refunded in full shows just the refund, and one refunded in part shows both, joined by a
  // comma.
  const isRefunded = status !== 'cancelled' && payment === 'refunded'
  const words = payment === 'partially_refunded' ? [status, payment] : [isRefunded ? payment : status]
  return words
    .map((word) => getOrderStatusLabel(word, { fulfillment_method: method }))
    .join(', ')
    .toLowerCase()
}

/**
 * Leaves out values that are null or blank, and gives an empty string if none remain.
 */
const facts = (values: Record<string, string | null>) =>
  Object.entries(values)
    .filter(([, value]) => value?.trim())
    .map(([label, value]) => `${label}: ${value}`)
    .join('\n')

/**
 * Anything but pickup counts as delivery, a missing method included.
 */
function handoverOf(order: StoreOrder): string {
  const { method, has_pickup_address, address, is_shipped_by_marketplace } = order
  if (method !== 'pickup')
    return is_shipped_by_marketplace ? 'The marketplace ships this order, so send nothing yourself' : address
  return has_pickup_address
    ? 'Picked up at your store'
    : 'Picked up at your store. Tell the customer where that is: your settings have no address under General'
}

/** What a store is mailed about one of its orders. Null for a checkout that its shopper left without paying. */
export async function describeStoreOrder(
  database: Queries,
  storeId: string,
  orderId: string,
  events: string[],
) {
  const [row] = await database.query<{ found: StoreOrder | null }>(
    'select app.order_for_store($1, $2) as found',
    [storeId, orderId],
  )
  const order = row?.found
  if (!order || order.is_abandoned) return null
  const remarks = [
    events.includes('high_value_order') && 'This is well above the size of your usual orders.',
    events.includes('order_received') &&
      order.is_first &&
      'It is this customer’s first online order with you.',
  ]
  // The last filter removes empty blocks, such as the remarks of an order that has none.
  return {
    number: order.number,
    total: order.total,
    news: newsOf(order),
    facts: [
      remarks.filter(Boolean).join(' '),
      [
        ...orderLines(order),
        facts({
          Total: order.total,
          Payment: order.payment === 'pending' ? 'Not paid yet' : getOrderStatusLabel(order.payment),
          Refund: order.refunded,
          Status: getOrderStatusLabel(order.status),
        }),
      ].join('\n'),
      facts({
        Customer: order.buyer,
        Email: order.email,
        Phone: order.phone,
        Delivery: handoverOf(order),
        Expected: order.expected,
      }),
    ].filter(Boolean),
  }
}
