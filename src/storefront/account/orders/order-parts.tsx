/*
 * Draws the parts that make up the details of one order: a row of key facts, then the store's
 * notes, the handover, the seller, the items with their sums, and the returns. Everything is read
 * from a ShopOrderView that the caller passes in, and the only state kept here is whether the
 * store's logo failed to load. Sections with nothing to tell are left out. The mailed link's
 * token, if there is one, is only passed on to the returns, which need it to send a request.
 */
import { Store } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { formatKes } from '../../frame/format-kes'
import { useSupportAddress } from '../../frame/use-support-address'
import { OrderReturns } from './order-returns'
import { orderStatusStyle, paymentStatusStyle, type ShopOrderView } from './shop-order-view'

/**
 * The thanks for a review, exported so that whichever view shows it uses the same words.
 */
export const REVIEWED = 'Thank you: the store has your review.'

export function OrderSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-3 font-semibold text-ink">{title}</h3>
      {children}
    </section>
  )
}

/**
 * The labels are the object's keys and are drawn in the order they are written, so moving a line
 * here moves its cell. The payment method stands below the total in small print, and that line
 * stays empty when the order has none.
 */
export function OrderFacts({ order }: { order: ShopOrderView }) {
  const status = orderStatusStyle(order)
  const payment = paymentStatusStyle(order.paymentStatus)
  const facts = {
    'Order Status': <Badge tone={status.tone}>{status.label}</Badge>,
    Payment: <Badge tone={payment.tone}>{payment.label}</Badge>,
    Ordered: order.orderDate,
    Total: (
      <>
        {formatKes(order.total)}
        <span className="block font-normal text-ink-soft text-xs">
          {order.paymentMethod && paymentMethodLabel(order.paymentMethod)}
        </span>
      </>
    ),
  }
  return (
    <dl className="grid grid-cols-2 gap-4 rounded-xl bg-canvas p-4 sm:grid-cols-4">
      {Object.entries(facts).map(([label, value]) => (
        <div key={label}>
          <dt className="mb-1 text-ink-soft text-xs">{label}</dt>
          <dd className="font-medium text-ink text-sm tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

function Seller({ order }: { order: ShopOrderView }) {
  // Set when the browser can't load the logo, which then gives way to the same icon that a store
  // without one gets. Nothing sets it back while the component stays mounted, so a broken address
  // isn't tried again on each render.
  const [isLogoBroken, setLogoBroken] = useState(false)
  return (
    <div className="flex items-center gap-3">
      <div className="grid size-12 shrink-0 place-items-center overflow-hidden rounded-lg bg-canvas text-ink-soft">
        {order.storeImage && !isLogoBroken ? (
          <img
            src={order.storeImage}
            alt=""
            className="size-full object-cover"
            onError={() => setLogoBroken(true)}
          />
        ) : (
          <Store aria-hidden="true" className="size-5" />
        )}
      </div>
      <div className="min-w-0 flex-1">
        <p className="font-medium text-ink">{order.store}</p>
        <p className="text-ink-soft text-sm">Official Store</p>
      </div>
      {!order.isStoreClosed && (
        <Link to={`/store/${order.storeSlug.toLowerCase()}`} className={buttonStyles()}>
          Visit Store
        </Link>
      )}
    </div>
  )
}

/** Where and when the goods change hands. */
function handoverOf({ pickup, ...order }: ShopOrderView) {
  // A pickup without an address tells the shopper to ask the store, followed by the phone number
  // if there is one. With the phone 0700 it reads 'Please ask the store, 0700'; without a phone,
  // filter drops the gap and no comma is left hanging.
  const facts = pickup
    ? {
        'Pickup Address': pickup.address ?? ['Please ask the store', pickup.phone].filter(Boolean).join(', '),
        'Opening Hours': pickup.hours,
      }
    : { 'Delivery Address': order.deliveryAddress }
  // The label depends on both the state and the way of handover: a delivered order with a pickup
  // gets 'Picked Up On', and one still on its way to an address gets 'Estimated Delivery'. A
  // delivered order without a date shows a dash, which counts as a value and so keeps its row in
  // the list below.
  const time =
    order.status === 'delivered'
      ? { [pickup ? 'Picked Up On' : 'Delivered On']: order.deliveryDate ?? '—' }
      : { [pickup ? 'Pickup Time' : 'Estimated Delivery']: order.estimatedDelivery }
  // Rows without a value are dropped here, so opening hours, an estimate or tracking that is
  // missing leaves no bare label. What remains keeps the order of the spread: place, time,
  // tracking.
  return Object.entries({ ...facts, ...time, Tracking: order.tracking }).flatMap(([label, value]) =>
    value ? { label, value } : [],
  )
}

interface OrderPartsProps {
  order: ShopOrderView
  /** Of the mailed link that led here. */
  token?: string
}

/** All about an order that isn't among its facts. */
export function OrderParts({ order, token }: OrderPartsProps) {
  // Shown only for a closed store, whose shoppers are sent to this address instead of being told
  // to answer the store's email.
  const support = useSupportAddress()
  // True as soon as one item has a quantity left to return. It picks the sentence under the store,
  // so that shoppers are not told to ask by email for what the form below can do, and it opens the
  // Returns section. That section also appears without it when the order has earlier returns, so
  // their status can still be read after the last item was sent back.
  const takesReturns = order.items.some(({ returnable }) => returnable > 0)
  return (
    <>
      {order.storeNotes.length > 0 && (
        <OrderSection title="Updates from the Store">
          <ul className="flex flex-col gap-3 text-sm">
            {order.storeNotes.map(({ id, body, date }) => (
              <li key={id}>
                <p className="text-ink-soft text-xs">{date}</p>
                <p className="whitespace-pre-line text-ink">{body}</p>
              </li>
            ))}
          </ul>
        </OrderSection>
      )}
      <OrderSection title={order.pickup ? 'Pickup' : 'Delivery'}>
        <DetailList items={handoverOf(order)} />
      </OrderSection>
      <OrderSection title="Store">
        <Seller order={order} />
        <p className="mt-3 text-ink-soft text-sm">
          {order.isStoreClosed ? (
            <>
              This store is closed. About this order, write to{' '}
              <a href={`mailto:${support}`} className="focus-ring rounded-sm underline">
                {support}
              </a>
            </>
          ) : takesReturns ? (
            'For anything but a return, answer the store’s email about this order.'
          ) : (
            'To cancel or return something, answer the store’s email about this order.'
          )}
        </p>
      </OrderSection>
      <OrderSection title="Items">
        <ul className="divide-y divide-line-soft text-sm">
          {order.items.map((item) => (
            <li key={item.id} className="flex justify-between gap-4 py-2.5 first:pt-0">
              <div className="min-w-0">
                <p className="font-medium text-ink">{item.name}</p>
                <p className="text-ink-soft">Qty: {item.quantity}</p>
              </div>
              <p className="whitespace-nowrap text-ink tabular-nums">
                {formatKes(item.price * item.quantity)}
              </p>
            </li>
          ))}
        </ul>
        {order.extras !== 0 && (
          <p className="flex justify-between pb-2.5 text-ink-soft text-sm tabular-nums">
            <span>Delivery, taxes and discounts</span> <span>{formatKes(order.extras)}</span>
          </p>
        )}
        <p className="flex justify-between border-line border-t pt-3 font-semibold text-ink tabular-nums">
          <span>Order Total</span> <span>{formatKes(order.total)}</span>
        </p>
        {order.refunded > 0 && (
          <p className="flex justify-between pt-2.5 text-ink-soft text-sm tabular-nums">
            <span>Refund</span> <span>{formatKes(order.refunded)}</span>
          </p>
        )}
        {order.refundToSend > 0 && (
          <p className="pt-1 text-ink-soft text-sm">
            {formatKes(order.refundToSend)} still has to be{' '}
            {order.paymentMethod === 'cash' ? 'given back to you' : 'sent to you, the way you paid'}.
          </p>
        )}
      </OrderSection>
      {(takesReturns || order.returns.length > 0) && (
        <OrderSection title="Returns">
          <OrderReturns order={order} token={token} />
        </OrderSection>
      )}
    </>
  )
}
