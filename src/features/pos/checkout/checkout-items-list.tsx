/*
 * Renders the sale's goods at the checkout: paid lines with their amounts, then free ones, below
 * notices on whatever needs the cashier's attention. Paid and free lines are joined into one list,
 * from which shortages are worked out against the product catalogue and which each line's
 * UnscannedUnits also receives. Once the goods are sold, the warnings about quantity and stock go
 * away, while the price notice stays.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { type CartItem, type FreeItem, fullName, lineAmount } from '@/services/checkout/cart'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { shortages, variantText } from '../cart-rules'
import { indexOf } from '../product-index'
import { UnscannedUnits } from '../unscanned-units'
import { useProducts } from '../use-products'

interface CheckoutItemsListProps {
  cart: readonly CartItem[]
  freeItems: readonly FreeItem[]
  /** Lines whose price has changed since they were added, by variant. */
  newPrices: Record<string, number>
  /** These same goods may be out of stock already. */
  isSold: boolean
}

export function CheckoutItemsList({ cart, freeItems, newPrices, isSold }: CheckoutItemsListProps) {
  const { formatPrice } = useCurrency()
  // Compared with undefined so that a new price of 0 is still reported.
  const repricedItems = cart.filter(({ variant_id }) => newPrices[variant_id] !== undefined)
  // refused holds the reason as text, which the notice prints after the quantity.
  const refusedItems = isSold ? [] : cart.filter(({ refused }) => refused)
  const { products } = useProducts()
  // Paid lines come first: takenUnits treats the order of a sale's lines as the order in which
  // they take the oldest units.
  const lines = [...cart, ...freeItems]
  // Free units count towards the need: 3 mugs bought and 1 free against a stock of 3 read "3 of
  // 4". Needing exactly the stock is no shortage, and a variant that the catalogue doesn't list is
  // skipped. After the sale the stock may already be reduced by these very units, so the
  // comparison would mislead.
  const lacking = isSold ? [] : shortages(lines, indexOf(products).byVariant)
  // Hidden instead of removed: a sale without an answer is sent again with the same units.
  const unitsClass = cn('text-xs', isSold && 'hidden')
  // A line's before is set by setQuantity when a typed number replaces more than one unit, so
  // typing 12 over 2 shows "12 in all, 2 before" and exposes digits typed by mistake. Free lines
  // lose a trailing " (FREE)" from their name because the row adds its own label. They are keyed
  // by id, since a free line can share its variant with a paid one.
  return (
    <section>
      <h2 className="mb-1 font-medium text-ink">Items in Cart</h2>
      {repricedItems.length > 0 && (
        <Notice tone="warning" title="Prices have changed since these were added:" className="my-2">
          {repricedItems.map(({ name, price }) => `${name} ${formatPrice(price)}`).join(', ')}
        </Notice>
      )}
      {refusedItems.length > 0 && (
        <Notice tone="warning" title="These are not the quantities that were typed:" className="my-2">
          {refusedItems.map((line) => `${fullName(line)} x ${line.quantity} (${line.refused})`).join('; ')}
        </Notice>
      )}
      {lacking.length > 0 && (
        <Notice tone="warning" title="There is not enough in stock:" className="my-2">
          {lacking.map(({ row, wanted }) => `${fullName(row)}: ${row.stock} of ${wanted}`).join('; ')}
        </Notice>
      )}
      <ul className="divide-y divide-line-soft">
        {cart.map((line) => (
          <li key={line.variant_id} className="flex items-baseline justify-between gap-4 py-2">
            <div className="min-w-0">
              <p className="break-words font-medium text-ink">
                <bdi>{line.name}</bdi>
                <span>{` x ${line.quantity}`}</span>
              </p>
              <p className="wrap-anywhere text-ink-faint text-xs">
                {[variantText(line), `SKU: ${line.sku}`].filter(Boolean).join(' · ')}
              </p>
              {line.before && !isSold && (
                <p className="text-danger-ink text-xs">{`${line.quantity} in all, ${line.before} before`}</p>
              )}
              <div className={unitsClass}>
                <UnscannedUnits line={line} lines={lines} />
              </div>
            </div>
            <span className="shrink-0 text-ink tabular-nums">{formatPrice(lineAmount(line))}</span>
          </li>
        ))}
        {freeItems.map((line) => (
          <li key={line.id} className="flex items-baseline justify-between gap-4 py-2 text-success-ink">
            <div className="min-w-0">
              <p className="break-words font-medium">
                {`${line.name.replace(/ \(FREE\)$/, '')} x ${line.quantity} (BOGO Free)`}
              </p>
              <div className={unitsClass}>
                <UnscannedUnits isFree line={line} lines={lines} />
              </div>
            </div>
            <span className="shrink-0 font-semibold">FREE</span>
          </li>
        ))}
      </ul>
      {freeItems.length > 0 && (
        <p className="mt-1 text-ink-faint text-xs">
          ✓ Free items from BOGO promotions are automatically deducted from inventory. They come on top of
          what is in the cart, which is charged.
        </p>
      )}
    </section>
  )
}
