/*
 * Shows the shopper's bag in a drawer, read from the cart state that `useCart` shares. The frame
 * takes the open flag, the count and the subtotal, while the body chooses between a retry, a
 * placeholder, an empty notice and the lines by store. Neither part keeps state of its own, so
 * closing goes back through `setCartOpen`.
 */
import { ShoppingBag } from 'lucide-react'
import { Link } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { buttonStyles } from '@/ui/button'
import { Drawer } from '@/ui/drawer'
import { FailedState } from '@/ui/failed-state'
import { Skeleton } from '@/ui/skeleton'
import { formatKes } from '../frame/format-kes'
import { CartLine } from './cart-line'
import { NothingHere } from './nothing-here'
import { useCart } from './use-cart'

function Lines() {
  const { cart, error, refreshCart, setCartOpen } = useCart()
  // The cart is null only while there is no data at all. A refetch that fails after a good load
  // therefore keeps the old lines on screen and doesn't bring up the retry.
  if (!cart)
    return error ? <FailedState title={error} onRetry={refreshCart} /> : <Skeleton className="h-24" />
  if (cart.items.length === 0) {
    return (
      <NothingHere
        icon={<ShoppingBag />}
        title="Your bag is empty"
        description="Looks like you haven't made your choice yet. Explore our collection."
        action="Start Exploring"
        onNavigate={() => setCartOpen(false)}
      />
    )
  }
  return cart.grouped_by_store.map((group) => (
    <section key={group.store_id} className="mb-3">
      <h3 className="border-line border-b pb-2 font-medium text-ink-soft text-sm">{group.store_name}</h3>
      <ul className="divide-y divide-line-soft">
        {group.items.map((line) => (
          <CartLine key={line.id} line={line} compact />
        ))}
      </ul>
    </section>
  ))
}

/**
 * The open flag lives in the provider, not here, so both footer links close the drawer as they
 * navigate. Until a cart has loaded `totalItems` is 0, which hides the footer and its checkout
 * link.
 */
export default function CartDrawer() {
  const { isOpen, totalItems, subtotal, setCartOpen } = useCart()
  const close = () => setCartOpen(false)
  return (
    <Drawer
      open={isOpen}
      onClose={close}
      size="sm"
      title="Your Bag"
      description={formatCount(totalItems, 'item')}
      footer={
        totalItems > 0 && (
          <div className="grid w-full grid-cols-2 items-baseline gap-x-3 pt-1">
            <span className="font-medium text-ink">Subtotal</span>
            <span className="text-right font-semibold text-ink text-lg tabular-nums">
              {formatKes(subtotal)}
            </span>
            <p className="col-span-2 mb-4 text-ink-soft text-sm">Shipping & taxes calculated at checkout</p>
            <Link to="/cart" onClick={close} className={buttonStyles({ size: 'lg' })}>
              View Bag
            </Link>
            <Link to="/checkout" onClick={close} className={buttonStyles({ variant: 'primary', size: 'lg' })}>
              Checkout
            </Link>
          </div>
        )
      }
    >
      <Lines />
    </Drawer>
  )
}
