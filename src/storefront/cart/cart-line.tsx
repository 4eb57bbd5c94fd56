/*
 * Draws one cart line, for the drawer as well as the cart page, with its quantity stepper and
 * remove button. Both controls call the shared cart state and change nothing locally, so a new
 * quantity appears once the change has come back as a new cart.
 */
import { Minus, Plus, Trash2 } from 'lucide-react'
import { Link } from 'react-router'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ProductImage } from '../catalogue/product-image'
import { formatKes } from '../frame/format-kes'
import type { ShoppingCartLine } from './cart-summary'
import { useCart } from './use-cart'

/**
 * Sends the resulting quantity, not the difference: with 2 shown, plus asks for 3. `isLoading`
 * belongs to the whole cart, so a change to one line also holds back steps on the others. The
 * minus button stops at 1 because a quantity of 0 would remove the line, which is left to the
 * remove button. There is no upper limit here; a refusal by the backend arrives as a toast.
 */
function QuantityStepper({ line }: { line: ShoppingCartLine }) {
  const { updateQuantity, isLoading } = useCart()
  // A step counts from the quantity shown, so it waits for a running change.
  const step = (by: number) => !isLoading && updateQuantity(line.id, line.quantity + by)
  return (
    <div className="flex items-center rounded-lg border border-line-strong">
      <IconButton
        label="Decrease quantity"
        icon={<Minus />}
        disabled={line.quantity <= 1}
        onClick={() => step(-1)}
      />
      <output aria-label="Quantity" className="min-w-8 text-center font-medium text-sm tabular-nums">
        {line.quantity}
      </output>
      <IconButton label="Increase quantity" icon={<Plus />} onClick={() => step(1)} />
    </div>
  )
}

/** The drawer's `compact` row shows the unit price, the page's the line total. */
export function CartLine({ line, compact = false }: { line: ShoppingCartLine; compact?: boolean }) {
  const { removeFromCart, setCartOpen } = useCart()
  const { product } = line
  // Shared by the picture and the name. The id stands in for a slug that is missing or empty.
  // Closing the drawer does nothing on the cart page if it is closed already.
  const link = {
    to: `/product/${product.product_slug || product.product_id}`,
    onClick: () => setCartOpen(false),
  }
  const remove = () => removeFromCart(line.id)
  // The picture's link is kept from the keyboard and from screen readers because the name beside
  // it leads to the same place. The stock badge needs an explicit `false`: a guest's entry may not
  // know its stock, and then shows none.
  return (
    <li className="flex gap-4 py-4">
      <Link {...link} tabIndex={-1} aria-hidden="true" className="shrink-0">
        <ProductImage
          alt=""
          src={product.variant_image}
          className={cn('size-20 rounded-lg', !compact && 'sm:size-28')}
        />
      </Link>
      <div className="flex min-w-0 flex-1 flex-col justify-between gap-3">
        <div className="flex items-start justify-between gap-3">
          <div className="flex min-w-0 flex-col items-start gap-1">
            <Link
              {...link}
              className={cn(
                'focus-ring wrap-anywhere rounded-sm font-medium text-ink hover:underline',
                compact && 'line-clamp-2',
              )}
            >
              {product.product_name}
            </Link>
            {product.variant_name && product.variant_name !== 'Default' && (
              <Badge>{product.variant_name}</Badge>
            )}
            {product.in_stock === false && <Badge tone="danger">Out of stock</Badge>}
          </div>
          <p className="whitespace-nowrap font-semibold text-ink tabular-nums">
            {formatKes(compact ? line.unit_price : line.total_price)}
          </p>
        </div>
        <div className="flex items-center gap-3">
          {!compact && <span className="text-ink-soft text-sm max-sm:hidden">Qty</span>}
          <QuantityStepper line={line} />
          {compact ? (
            <IconButton label="Remove Item" icon={<Trash2 />} className="ml-auto" onClick={remove} />
          ) : (
            <Button
              variant="ghost"
              aria-label="Remove Item"
              icon={<Trash2 />}
              className="-mr-3.5 ml-auto"
              onClick={remove}
            >
              <span className="max-sm:sr-only">Remove Item</span>
            </Button>
          )}
        </div>
      </div>
    </li>
  )
}
