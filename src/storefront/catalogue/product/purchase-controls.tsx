/*
 * Lets a shopper pick how many of a product to add and add them to the cart. The chosen number
 * lives in local state, and what is shown and sent is that number capped by the current stock. A
 * successful add sets the choice back to 1.
 */
import { Minus, Plus, ShoppingBag } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import type { MarketplaceProductViewRow } from '../product-row'
import { useAddToCart } from '../use-add-to-cart'

/**
 * Exclusive bound: with 4 left the note shows, with 5 it doesn't.
 */
const LOW_STOCK = 5

export function PurchaseControls({ product }: { product: MarketplaceProductViewRow }) {
  // Kept uncapped: after choosing 4, a variant with 2 in stock shows 2, and going back shows 4
  // again unless a button was pressed, since both buttons count from the capped number.
  const [chosenQuantity, setChosenQuantity] = useState(1)
  const { add, isAdding } = useAddToCart(product)
  const stock = product.available_stock
  // The choice carries over to another variant, which may have fewer.
  const quantity = Math.min(chosenQuantity, stock)
  // Must stay below the hooks, which have to run in the same order on every render.
  if (!product.in_stock)
    return (
      <p className="rounded-full bg-line-soft py-3 text-center font-medium text-base text-ink-soft">
        Out of Stock
      </p>
    )
  return (
    <div>
      <div className="flex gap-3">
        <div className="flex items-center rounded-full border border-line-strong">
          <IconButton
            label="Decrease quantity"
            size="lg"
            className="rounded-full"
            icon={<Minus />}
            disabled={quantity <= 1}
            onClick={() => setChosenQuantity(quantity - 1)}
          />
          <output aria-label="Quantity" className="min-w-6 text-center font-medium text-base tabular-nums">
            {quantity}
          </output>
          <IconButton
            label="Increase quantity"
            size="lg"
            className="rounded-full"
            icon={<Plus />}
            disabled={quantity >= stock}
            onClick={() => setChosenQuantity(quantity + 1)}
          />
        </div>
        <Button
          variant="primary"
          size="lg"
          icon={<ShoppingBag />}
          busy={isAdding}
          className="h-auto flex-1 rounded-full"
          onClick={() => add(quantity, () => setChosenQuantity(1))}
        >
          Add to Bag
        </Button>
      </div>
      {stock < LOW_STOCK && (
        <p className="mt-3 font-medium text-warning-ink">Only {formatCount(stock, 'item')} left in stock</p>
      )}
    </div>
  )
}
