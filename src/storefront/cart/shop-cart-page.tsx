/*
 * Shows the shopper's bag as a page, with its lines grouped by store, an estimate of the cost and
 * a way to empty it. The components pass no bag data to each other: each reads the shared state
 * through useCart, so a change to it reaches the lines, the sums and the clear button together.
 * The body switches between failed, loading, empty and filled, while the heading and the links
 * above it stay. The page has to be rendered under a CartContext provider, as useCart throws
 * without one.
 */
import { ArrowLeft, ArrowRight, Lock, ShoppingBag } from 'lucide-react'
import { Link } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailedState } from '@/ui/failed-state'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { formatKes } from '../frame/format-kes'
import { PageLoading } from '../frame/page-loading'
import { PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { useShopName, useShopTitle } from '../frame/use-shop-title'
import { CartLine } from './cart-line'
import { FLAT_STORE_SHIPPING_FEE } from './cart-summary'
import { NothingHere } from './nothing-here'
import { useCart } from './use-cart'
import { useShippedByMarketplace } from './use-shippers'

/**
 * Rendered only for a bag with items, so it has no loading or empty state of its own.
 */
function OrderSummary() {
  const { subtotal, storesCount } = useCart()
  // The flat fee is charged once per store, whatever the number of items: goods from three stores
  // cost three fees. The total below adds this to the subtotal and leaves tax out.
  const shipping = FLAT_STORE_SHIPPING_FEE * storesCount
  return (
    <section aria-labelledby="order-summary" className="rounded-xl bg-canvas p-5 sm:p-6 lg:sticky lg:top-36">
      <h2 id="order-summary" className="font-semibold text-ink text-lg">
        Order Summary
      </h2>
      <dl className="mt-4 grid grid-cols-[1fr_auto] gap-y-3 text-ink-soft text-sm tabular-nums [&_dd]:text-right">
        <dt>Subtotal</dt>
        <dd className="text-ink">{formatKes(subtotal)}</dd>
        <dt>Shipping {storesCount > 1 && <Badge className="ml-1">{storesCount} STORES</Badge>}</dt>
        <dd className="text-ink">{formatKes(shipping)}</dd>
        <dt>Tax</dt>
        <dd>Calculated at checkout</dd>
        <dt className="border-line border-t pt-4 font-semibold text-ink text-lg">Total</dt>
        <dd className="border-line border-t pt-4 font-semibold text-ink text-lg">
          {formatKes(subtotal + shipping)}
        </dd>
      </dl>
      <p className="mt-1 text-ink-soft text-xs">An estimate. Delivery and tax are confirmed at checkout.</p>
      <Link
        to="/checkout"
        className={buttonStyles({ variant: 'primary', size: 'lg', className: 'mt-5 w-full' })}
      >
        Checkout <ArrowRight aria-hidden="true" />
      </Link>
      <p className="mt-3 flex items-center justify-center gap-1.5 text-ink-soft text-xs">
        <Lock aria-hidden="true" className="size-3.5" /> Secure SSL Encryption
      </p>
    </section>
  )
}

function Bag() {
  const { cart, error, isLoading, refreshCart } = useCart()
  const shopName = useShopName()
  // Called before the returns below because React needs the same hooks on every render, so it gets
  // an empty list until the bag is there. While the answer is undefined, the groups say nothing of
  // who ships. An empty array is an answer too, and labels each group as shipped by the store.
  const shippedByMarketplace = useShippedByMarketplace(
    cart?.grouped_by_store.map(({ store_id }) => store_id) ?? [],
  )
  // An error takes the place of the bag only if there is no bag to show. With neither bag nor
  // error, the first load is still running.
  if (!cart && error) return <FailedState title={error} onRetry={refreshCart} />
  if (!cart) return <PageLoading label="Loading your selection" />
  if (cart.items.length === 0) {
    return (
      <NothingHere
        icon={<ShoppingBag />}
        title="Your bag is currently empty"
        description="Explore our curated collection of premium products and find something extraordinary."
        action="Start Exploring"
      />
    )
  }
  // A running change also sets isLoading, so the bag stays in place and is only dimmed. The 200 ms
  // delay keeps a quick change from flickering.
  return (
    <div
      aria-busy={isLoading}
      className="mt-6 grid grid-cols-1 items-start gap-8 transition-opacity aria-busy:opacity-60 aria-busy:delay-200 lg:grid-cols-[minmax(0,1fr)_24rem] lg:gap-14"
    >
      <div className="flex flex-col gap-6">
        {cart.grouped_by_store.map((group) => (
          <section key={group.store_id}>
            <header className="flex flex-wrap items-baseline justify-between gap-x-3 border-line border-b pb-3">
              <h2 className="font-semibold text-ink">{group.store_name}</h2>
              {shippedByMarketplace && (
                <p className="text-ink-soft text-sm">
                  Shipped by {shippedByMarketplace.includes(group.store_id) ? shopName : 'the store'}
                </p>
              )}
            </header>
            <ul className="divide-y divide-line-soft">
              {group.items.map((line) => (
                <CartLine key={line.id} line={line} />
              ))}
            </ul>
          </section>
        ))}
      </div>
      <OrderSummary />
    </div>
  )
}

export default function ShopCartPage() {
  const { totalItems, clearCart } = useCart()
  const { confirm, dialog } = useConfirmDialog()
  // Nothing is removed unless the shopper confirms. A failure to clear is reported by clearCart
  // itself, so nothing is caught here.
  const askToClear = async () => {
    const message = `${formatCount(totalItems, 'item')} will be removed.`
    const question = { title: 'Empty your bag?', message, confirmLabel: 'Clear all' }
    if (await confirm({ ...question, tone: 'danger', undo: null })) await clearCart()
  }
  useShopTitle('Your Shopping Bag')
  return (
    <div className={cn(PAGE_WIDTH, 'pt-4 pb-16 sm:pt-6')}>
      <div className="-mx-3.5 flex justify-between">
        <Link to="/products" className={buttonStyles({ variant: 'ghost' })}>
          <ArrowLeft aria-hidden="true" /> Continue Shopping
        </Link>
        {totalItems > 0 && (
          <Button variant="ghost" onClick={askToClear}>
            Clear All
          </Button>
        )}
      </div>
      <h1 className={cn(PAGE_TITLE, 'mt-2')}>Your Shopping Bag</h1>
      <Bag />
      {dialog}
    </div>
  )
}
