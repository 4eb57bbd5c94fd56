/*
 * Shows the shopper what became of a paid checkout: where the confirmation email goes and a row
 * with link and total for each order. It only displays what it is given and fetches nothing.
 * Signed-in shoppers also get a way to their orders, while guests are told to keep the address of
 * the order's page.
 */
import { CircleCheck } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { formatKes } from '../frame/format-kes'
import { PAGE_TITLE, TEXT_LINK } from '../frame/shop-styles'
import type { ConfirmedCheckout } from '../orders/checkout-types'
import { PAID_TWICE_TEXT } from './checkout-rules'

export function OrderConfirmation({
  checkout,
  isSignedIn,
}: {
  /**
   * Can hold several orders, each with its own store, number and total, so no single order number
   * stands for the whole. Its flag for a double payment adds a paragraph above the list.
   */
  checkout: ConfirmedCheckout
  /**
   * Changes only the advice and the link to the account's orders, not the list itself.
   */
  isSignedIn: boolean
}) {
  // The heading has a tab index of -1, without which it couldn't take the focus from code. It
  // stays out of the tab order.
  const heading = useRef<HTMLHeadingElement>(null)
  // The button that was pressed is gone: this reads out what became of the order.
  useEffect(() => heading.current?.focus(), [])
  return (
    <div className="mx-auto flex max-w-md flex-col items-center gap-5 px-4 py-16 text-center sm:py-24">
      <CircleCheck aria-hidden="true" className="size-14 text-success" />
      <h1 ref={heading} tabIndex={-1} className={`${PAGE_TITLE} outline-none`}>
        Order Confirmed
      </h1>
      <p className="wrap-anywhere text-ink-soft">
        Thank you for your purchase. We've sent a confirmation email to {checkout.email}
        {!isSignedIn && '. If it doesn’t arrive, open your order here and keep the address of its page.'}
      </p>
      {checkout.is_paid_twice && <p className="text-ink">{PAID_TWICE_TEXT}</p>}
      <ul className="w-full divide-y divide-line rounded-xl border border-line px-4 text-ink text-sm tabular-nums">
        {checkout.orders.map((order) => (
          <li key={order.id} className="flex justify-between gap-4 py-3">
            <span className="min-w-0 text-left">
              <span className="wrap-anywhere block font-medium">{order.store_name}</span>
              <a href={order.link} className={TEXT_LINK}>
                #{order.order_number}
              </a>
            </span>
            <span className="shrink-0">{formatKes(order.total_amount)}</span>
          </li>
        ))}
      </ul>
      <div className="flex flex-wrap justify-center gap-3">
        <Link to="/products" className={buttonStyles({ variant: 'primary', size: 'lg' })}>
          Continue Shopping
        </Link>
        {isSignedIn && (
          <Link to="/account?tab=orders" className={buttonStyles({ size: 'lg' })}>
            View Order Status
          </Link>
        )}
      </div>
    </div>
  )
}
