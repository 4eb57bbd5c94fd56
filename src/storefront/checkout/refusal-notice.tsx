import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import type { CartSummary } from '../cart/cart-summary'
import { useCart } from '../cart/use-cart'
import type { StoreQuote } from '../orders/checkout-types'
import { refusedLines } from './checkout-rules'

interface RefusalNoticeProps {
  store: StoreQuote
  cart: CartSummary
  /** Given where the other way of getting the goods may do. */
  onChoosePickup?: () => void
}

/** Why a store's share of the cart can't be ordered, with the ways out. */
export function RefusalNotice({ store, cart, onChoosePickup }: RefusalNoticeProps) {
  const { removeFromCart, isLoading } = useCart()
  const lines = refusedLines(store, cart.items)
  async function remove() {
    for (const { id } of lines) await removeFromCart(id)
  }
  return (
    <Notice tone="danger" title={store.refusal}>
      <div className="mt-2 flex flex-wrap gap-2">
        {onChoosePickup && (
          <Button size="sm" onClick={onChoosePickup}>
            Choose Pickup
          </Button>
        )}
        {lines.length > 0 && (
          <Button size="sm" disabled={isLoading} onClick={remove}>
            {lines.length === 1 ? 'Remove this item' : 'Remove these items'}
          </Button>
        )}
      </div>
    </Notice>
  )
}
