/*
 * Shows one marketplace order to an operator. QueryState covers loading and failure, and hands the
 * loaded order to a function that gathers the labelled facts and renders them below the list of
 * items.
 */
import { useQuery } from '@tanstack/react-query'
import { feePlaceOf, formatAddressLines } from '@/foundation/locale/address-lines'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { itemNameOf } from '@/services/online-orders/item-name'
import { getOrderStatusLabel } from '@/services/online-orders/order-statuses'
import { QueryState } from '@/shared/lists/query-state'
import { DetailList } from '@/ui/detail-list'
import { Skeleton } from '@/ui/skeleton'
import { marketplaceOrderQuery } from './marketplace-order-service'

/** Who ordered what from whom, where it goes, and how it was paid. */
export function MarketplaceOrder({ orderId }: { orderId: string }) {
  return (
    <QueryState
      query={useQuery(marketplaceOrderQuery(orderId))}
      loading={<Skeleton className="h-40" />}
      errorTitle="Failed to load the order"
    >
      {(order) => {
        // The query can succeed without an order: the service answers null for an id it does not
        // show, such as an order placed outside the marketplace. That isn't an error, so it is
        // told apart from a failed load here.
        if (!order) return <p className="text-ink-soft text-sm">This order no longer exists.</p>
        const isPickup = order.fulfillment_method === 'pickup'
        // The keys are the labels, and they show in the order written here. A fact that is empty,
        // null or undefined is dropped below, so optional ones need no check of their own. A
        // missing payment status reads as pending. Line breaks within a value separate the parts
        // of an address or of the buyer's contact.
        const facts = {
          Order: order.order_number,
          Placed: formatStoreDateTime(order.created_at),
          Merchant: order.merchant_name,
          Buyer: [order.customer_name, order.customer_email, order.customer_phone].filter(Boolean).join('\n'),
          'Ship to': isPickup
            ? 'The buyer collects this order.'
            : formatAddressLines(order.shipping_address).join('\n'),
          'Delivery fee for': feePlaceOf(order.shipping_address),
          [isPickup ? 'Pickup time' : 'Delivery time']: order.estimated_delivery,
          Notes: order.notes,
          Payment: getOrderStatusLabel(order.payment_status ?? 'pending'),
          'Payment reference': order.payment_reference,
          Total: formatAmount(order.total_amount, order.currency),
        }
        // The total price of an item carries no currency, so it is formatted in that of the order.
        // The class whitespace-pre-line is what makes the line breaks in the facts visible.
        return (
          <div className="flex flex-col gap-4">
            <ul
              aria-label="Items"
              className="divide-y divide-line-soft rounded-lg border border-line px-3 text-sm"
            >
              {order.items.map((item) => (
                <li key={item.id} className="flex items-baseline gap-3 py-2">
                  <span className="tabular-nums">{`${item.quantity} ×`}</span>
                  <span className="min-w-0 flex-1 break-words font-medium text-ink">
                    {itemNameOf(item.product_name, item.variant_name)}
                    {item.sku && <span className="block font-normal text-ink-faint text-xs">{item.sku}</span>}
                  </span>
                  <span className="tabular-nums">{formatAmount(item.total_price, order.currency)}</span>
                </li>
              ))}
            </ul>
            <DetailList
              className="whitespace-pre-line"
              items={Object.entries(facts).flatMap(([label, value]) => (value ? { label, value } : []))}
            />
          </div>
        )
      }}
    </QueryState>
  )
}
