/*
 * Shows the cart as a panel within the page on wide screens and as an overlay on narrower ones,
 * with a button that opens and closes it. Its own state is just that choice and the question
 * before emptying; the lines belong to the parent. A line sends its changes up with its variant
 * id, and the parent passes new items back down. The parent can also hand in a ref for one
 * quantity field, which goes to the line changed last.
 */
import { ArrowRight, ShoppingCart, Trash2, X } from 'lucide-react'
import { type Ref, useEffect, useRef, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { type CartItem, cartSubtotal, fullName, lineAmount } from '@/services/checkout/cart'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Kbd } from '@/ui/kbd'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMediaQuery } from '@/ui/use-media-query'
import { unitsIn, variantText } from './cart-rules'
import { LastSaleSummary } from './last-sale-summary'
import type { LastSale } from './navigation-state'
import { QuantityStepper } from './quantity-stepper'
import { UnscannedUnits } from './unscanned-units'

/** Wide enough to show the cart beside the catalogue all the time. */
const BESIDE = '(min-width: 1024px)'

interface CartLineProps {
  line: CartItem
  isLatest: boolean
  /**
   * The bin button sends a quantity of 0, so the parent has to treat 0 as removal.
   */
  onUpdateQuantity: (variantId: string, quantity: number, isTyped?: boolean) => void
  onDone?: () => void
  /**
   * Reaches one line at a time; the others get undefined.
   */
  quantityField?: Ref<HTMLInputElement>
}

/**
 * The rest props, named stepper, are the two that this line only hands on to its quantity stepper.
 */
function CartLine({ line, isLatest, onUpdateQuantity, ...stepper }: CartLineProps) {
  const { formatPrice } = useCurrency()
  const variant = variantText(line)
  const name = fullName(line)
  const row = useRef<HTMLLIElement>(null)
  // False for all but the latest line, where it is the quantity. The effect therefore runs when a
  // line becomes the latest and again when its quantity goes from 2 to 3. With isLatest alone, a
  // second scan of the same product would change nothing and a line scrolled out of view would
  // stay there.
  const countedUnits = isLatest && line.quantity
  useEffect(() => {
    // 'nearest' moves the list only as far as needed, and not at all if the line is already in
    // view.
    if (countedUnits) row.current?.scrollIntoView({ block: 'nearest' })
  }, [countedUnits])
  return (
    <li ref={row} className={cn('flex gap-3 border-line-soft border-b px-4 py-2', isLatest && 'bg-brand-50')}>
      <ProductPicture url={line.image || line.variant_image} className="self-start" />
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline justify-between gap-3 font-medium text-ink">
          <span className="wrap-anywhere min-w-0">{line.name}</span>
          <span className="shrink-0 tabular-nums">{formatPrice(lineAmount(line))}</span>
        </p>
        <div className="flex items-start gap-1">
          <div className="min-w-0 flex-1 text-xs">
            {variant && <p className="wrap-anywhere text-ink-soft">{variant}</p>}
            <p className="flex flex-wrap gap-x-1 text-ink-soft">
              <span className="wrap-anywhere">{`SKU: ${line.sku}`}</span>
              <span className="shrink-0 tabular-nums">{`• ${formatPrice(line.price)}`}</span>
            </p>
            {line.scannedBarcodes && (
              <p className="wrap-anywhere text-ink-soft">{line.scannedBarcodes.join(', ')}</p>
            )}
            <UnscannedUnits line={line} />
            {line.refused && <p className="text-danger-ink">{`${line.refused}, ${line.stock} in stock`}</p>}
            {line.before && (
              <p className="text-danger-ink">{`${line.quantity} in all, ${line.before} before`}</p>
            )}
          </div>
          <div className="mt-0.5 text-center">
            <QuantityStepper
              name={name}
              quantity={line.quantity}
              stock={line.stock}
              onChange={(...change) => onUpdateQuantity(line.variant_id, ...change)}
              onDone={stepper.onDone}
              field={stepper.quantityField}
            />
            {line.quantity === line.stock && <p className="-mb-1 text-ink-soft text-xs">Max</p>}
            {line.quantity > line.stock && (
              <p className="-mb-1 text-danger-ink text-xs">{`${line.stock} in stock`}</p>
            )}
          </div>
          <IconButton
            label={`Remove ${name}`}
            title="Remove"
            icon={<Trash2 />}
            onClick={() => onUpdateQuantity(line.variant_id, 0)}
            className="-mr-2.5 mt-0.5"
          />
        </div>
      </div>
    </li>
  )
}

export interface CartDropdownProps {
  /**
   * The order counts: the last item is the fallback for the quantity field.
   */
  items: readonly CartItem[]
  onUpdateQuantity: (variantId: string, quantity: number, isTyped?: boolean) => void
  onCheckout: () => void
  /**
   * Called after the user has confirmed, so the parent needn't ask again.
   */
  onClear: () => void
  /** The variant whose line changed last. */
  latest?: string
  /** That line's quantity input; the last line's if it was removed. */
  quantityField?: Ref<HTMLInputElement>
  /**
   * Appears only while the cart is empty.
   */
  lastSale?: LastSale
  /** A quantity was confirmed. */
  onCounted?: () => void
}

/** The cart: beside the catalogue where there is room, else behind its button. */
export function CartDropdown({
  items,
  onUpdateQuantity,
  onCheckout,
  onClear,
  latest,
  quantityField,
  lastSale,
  onCounted,
}: CartDropdownProps) {
  const { formatPrice } = useCurrency()
  const beside = useMediaQuery(BESIDE)
  // Null until the user opens or closes the cart. Until then the panel follows the screen's width;
  // afterwards the choice holds even if the width changes.
  const [choice, setChoice] = useState<boolean | null>(null)
  // With || in place of ??, a cart closed on a wide screen would fall back to beside and open
  // again.
  const open = choice ?? beside
  // Falls back to the last line when latest is undefined or names a line that is gone; an empty
  // cart gives undefined. The list below compares by identity, so the ref lands on this very line.
  const lineToCount = items.find(({ variant_id }) => variant_id === latest) ?? items.at(-1)
  const { confirm, dialog } = useConfirmDialog()
  const close = () => setChoice(false)

  // Nothing is emptied unless the question is confirmed. The dialog is rendered outside the panel,
  // so it doesn't depend on the panel staying open.
  async function clear() {
    const question = {
      title: 'Empty the cart?',
      message: 'All of its lines are removed.',
      confirmLabel: 'Empty',
    }
    if (await confirm(question)) onClear()
  }

  // The same panel serves both layouts, and beside changes its frame: it fills its column, or it
  // is fixed to the bottom of a small screen and to the top right from sm up. As an overlay its
  // z-50 puts it above the backdrop's z-40. The list alone scrolls, which keeps the total and the
  // checkout button in view.
  const panel = (
    <section
      aria-label="Shopping Cart"
      className={cn(
        'flex min-h-0 flex-col border border-line bg-surface',
        beside
          ? 'flex-1 rounded-xl'
          : 'fixed inset-x-0 bottom-0 z-50 max-h-[85dvh] rounded-t-xl shadow-pop motion-safe:animate-rise sm:inset-x-auto sm:top-20 sm:right-4 sm:bottom-auto sm:w-96 sm:rounded-xl',
      )}
    >
      <header className="flex items-center justify-between border-line-soft border-b py-1.5 pr-2 pl-4">
        <h2 className="flex-1 font-semibold text-ink">Shopping Cart</h2>
        {items.length > 0 && (
          <Button size="sm" variant="ghost" onClick={clear}>
            Empty cart
          </Button>
        )}
        <IconButton label="Close cart" icon={<X />} onClick={close} />
      </header>
      {items.length === 0 ? (
        <div className="flex flex-1 flex-col">
          <EmptyState
            icon={<ShoppingCart />}
            title="Your cart is empty"
            description="Scan a product or search for it."
            className="flex-1 justify-center"
          />
          {lastSale && <LastSaleSummary sale={lastSale} className="border-line border-t py-4" />}
        </div>
      ) : (
        <>
          <ul className="min-h-0 flex-1 overflow-y-auto">
            {items.map((line) => (
              <CartLine
                key={line.variant_id}
                line={line}
                isLatest={line.variant_id === latest}
                onUpdateQuantity={onUpdateQuantity}
                onDone={onCounted}
                quantityField={line === lineToCount ? quantityField : undefined}
              />
            ))}
          </ul>
          <footer className="border-line border-t px-4 pt-3 pb-[calc(1rem+var(--safe-bottom))]">
            <p className="mb-3 flex items-baseline justify-between gap-3">
              <span className="text-ink-soft">Total</span>
              <span className="font-semibold text-2xl text-ink tracking-tight tabular-nums">
                {formatPrice(cartSubtotal(items))}
              </span>
            </p>
            <Button
              variant="primary"
              size="lg"
              className="w-full"
              onClick={() => {
                // The overlay goes away before the parent takes over. Beside the catalogue the
                // panel covers nothing and stays; closing it there would also store false as the
                // choice and keep it shut later.
                if (!beside) close()
                onCheckout()
              }}
            >
              Proceed to Checkout
              {beside ? (
                <span aria-hidden="true" className="pointer-coarse:hidden">
                  <Kbd keys="Enter" />
                </span>
              ) : (
                <ArrowRight aria-hidden="true" />
              )}
            </Button>
          </footer>
        </>
      )}
    </section>
  )

  // The fixed width applies only to an open panel in the page, so a closed cart shrinks to its
  // button and gives the room back. The backdrop is kept from the keyboard and screen readers, for
  // whom the panel's own close button does the same.
  return (
    <div
      className={cn('flex min-h-0 flex-col items-end gap-3', beside && open && 'w-88 items-stretch xl:w-104')}
    >
      <Button
        icon={<ShoppingCart />}
        aria-expanded={open}
        onClick={() => setChoice(!open)}
        className="self-end tabular-nums"
      >
        {`Cart (${unitsIn(items)})`}
      </Button>
      {open && !beside && (
        <button
          type="button"
          tabIndex={-1}
          aria-hidden="true"
          onClick={close}
          className="fixed inset-0 z-40 cursor-default bg-ink/40 motion-safe:animate-appear"
        />
      )}
      {open && panel}
      {dialog}
    </div>
  )
}
