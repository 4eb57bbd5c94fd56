/*
 * Lists the answers of the earlier steps once more before the shopper pays, as three groups of
 * lines: fulfillment, contact and payment. Each group is an array in which a line that doesn't
 * apply is a falsy value, and these are filtered out when the lines are joined.
 */
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatKes } from '../frame/format-kes'
import type { MultiStoreOrderRequest, StoreQuote } from '../orders/checkout-types'
import { type DeliveryPlace, PAYMENT_LABELS, sumOfStores } from './checkout-rules'

interface OrderReviewProps {
  order: MultiStoreOrderRequest
  /** For which the delivery fee is: the address may be in a town that we don't know. */
  place: DeliveryPlace | null
  /**
   * Read for the delivery fee and, for a pickup, the address of each store. Empty while no quote
   * is there.
   */
  stores: StoreQuote[]
  mpesaPhone: string
}

export function OrderReview({ order, place, stores, mpesaPhone }: OrderReviewProps) {
  const { contact } = order
  const isDelivery = order.fulfillment_method === 'delivery'
  // Comes to 0 for free delivery or without stores, and the line below then names the place
  // without an amount.
  const fee = sumOfStores({ stores }, 'delivery_fee')
  // The chosen time has no zone. Marking it as UTC and formatting it in UTC leaves the clock time
  // as it was typed, so 18:00 stays 18:00 whatever zone the browser is in.
  const facts = {
    Fulfillment: [
      isDelivery ? 'Delivery' : 'Pickup',
      // On a phone, the summary with the fee is below the button that pays.
      place && `The fee ${fee ? `of ${formatKes(fee)} ` : ''}is for ${place.name}`,
      order.scheduled_for && formatStoreDateTime(`${order.scheduled_for}Z`, 'UTC'),
      ...(isDelivery
        ? []
        : stores.map(({ store_name, pickup }) => [store_name, pickup?.address].filter(Boolean).join(', '))),
    ],
    Contact: [
      contact.fullName,
      contact.email,
      contact.phone,
      isDelivery && [contact.address, contact.city].filter(Boolean).join(', '),
    ],
    Payment: [
      PAYMENT_LABELS[order.payment_method],
      order.payment_method === 'mpesa' && `Phone: ${mpesaPhone}`,
    ],
  }
  return (
    <dl className="divide-y divide-line rounded-xl border border-line px-4 text-sm">
      {Object.entries(facts).map(([label, lines]) => (
        <div key={label} className="flex gap-4 py-3.5">
          <dt className="w-24 shrink-0 text-ink-soft">{label}</dt>
          <dd className="wrap-anywhere whitespace-pre-line text-ink">{lines.filter(Boolean).join('\n')}</dd>
        </div>
      ))}
    </dl>
  )
}
