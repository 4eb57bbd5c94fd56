/*
 * Fills a cart at the till and hands it over to the checkout. NewSalePage goes straight on to the
 * checkout where the memory still holds a sale; otherwise NewSale shows the catalogue beside the
 * cart, both fed by the one useCart. Goods arrive from the catalogue, from scans handed over by
 * useHandedScans and from a product named in the URL. The navigation state carries data both ways:
 * checkout() sends the lines, the store and the key with it, and a finished sale comes back in it
 * as lastSale. Between these steps the focus is led back to the search field, where typing and
 * Enter go.
 */
import { ArrowLeft, ArrowRight, ScanBarcode, Store } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { Link, Navigate, useLocation, useNavigate, useSearchParams } from 'react-router'
import { prepareBeep } from '@/devices/beep'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { cartSubtotal, toStoreDetails } from '@/services/checkout/cart'
import { Button, buttonStyles } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { countFromNow } from '@/ui/double-taps'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Spinner } from '@/ui/spinner'
import { useNotify } from '@/ui/use-notify'
import { CartDropdown } from './cart-dropdown'
import { heldSale, useSaleMemory } from './cart-memory'
import { unitsIn } from './cart-rules'
import { loadCheckout } from './checkout/load-checkout'
import { useStoreFacts } from './checkout/use-store-facts'
import { focusOn, focusOnArrival, useFocusAfterClicks } from './focus'
import { useHandedScans } from './handed-scans'
import { LastSaleSummary } from './last-sale-summary'
import { MessageBanner } from './message-banner'
import { CHECKOUT, type CheckoutHandOff, type NewSaleState } from './navigation-state'
import { ProductCatalog } from './product-catalog'
import { useCart } from './use-cart'
import { useMessage } from './use-message'
import { useProducts } from './use-products'
import type { AddToCart } from './use-scan-handler'

/** Preloads the checkout, and what it needs after the payment, while the cart is being filled. */
function useCheckoutAhead(hasLines: boolean) {
  useStoreFacts()
  // Depends on whether there are lines and not on the lines themselves, so a cart that grows from
  // one line to five starts this once. The steps are chained: the receipts are fetched only after
  // the checkout has loaded.
  useEffect(() => {
    if (!hasLines) return
    // On failure the router retries.
    loadCheckout()
      .then(() => import('@/shared/receipts/sale-finisher'))
      .then(({ loadReceipts }) => loadReceipts())
      .catch(() => undefined)
  }, [hasLines])
}

function NewSale() {
  const navigate = useNavigate()
  // Null on a plain visit. The type is only declared here, as the router hands the state over
  // unchecked.
  const arrival: NewSaleState | null = useLocation().state
  const [search, setSearch] = useSearchParams()
  const { store, storeId, hasStore, isLoading, isInitialized, error: storeError } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const { mayOpen } = usePermissions()
  const { catalogue, products } = useProducts()
  const { message, showMessage, isOpen } = useMessage()
  const { notifyWarning } = useNotify()
  // The name of the item that has to be scanned; while it is set, the dialog below is open.
  const [unscanned, setUnscanned] = useState<string | null>(null)
  // Kept here and not in the catalogue, because both the catalogue's own button and the dialog
  // below open the lookup.
  const [lookupOpen, setLookupOpen] = useState(false)
  const searchField = useRef<HTMLInputElement>(null)
  const quantityField = useRef<HTMLInputElement>(null)
  const cart = useCart({
    products,
    isOpen,
    onRefusal: (title) => showMessage({ tone: 'danger', title }),
    // The message would go with the page, and fewer be charged than the customer takes along.
    onMiscount: notifyWarning,
    onScanNeeded: setUnscanned,
    onPutBack: (unitCodes) =>
      // Its code takes longer to compare than a message stays.
      notifyWarning(
        `Taken out: ${unitCodes.join(', ')}`,
        'Was it another one? Remove the line and scan what is left.',
      ),
  })
  const items = cart.cart
  useCheckoutAhead(items.length > 0)

  useEffect(() => focusOnArrival(searchField.current), [])
  useFocusAfterClicks(searchField)
  useEffect(prepareBeep, [])

  // Goes to the cart directly and not through add() below, so a scan from elsewhere neither blurs
  // a field nor moves the focus.
  useHandedScans(storeId, ({ product, code }) => void cart.add(product, code))
  // Undefined until the current store is known, and for a sale of another store. Choosing another
  // store hides the summary; choosing the first one again brings back the same object, and the
  // effect below runs again.
  const lastSale = arrival?.lastSale?.storeId === storeId ? arrival?.lastSale : undefined
  // Calls the recall of the latest render without being a dependency; otherwise a new function
  // from useCart could run the effect again for the same sale.
  const onSold = useEffectEvent(cart.recall)
  useEffect(() => {
    if (!lastSale) return
    // An impatient press on "Complete Payment" would add goods to the next cart.
    countFromNow()
    onSold()
  }, [lastSale])
  const pickedId = search.get('product')
  const pickedVariant = search.get('variant')
  // Holds the parameters that were dealt with, compared by identity. The effect runs again when
  // the products or addPicked change, and while the address is still the old one this stops a
  // second addition.
  const handledSearch = useRef<URLSearchParams>(null)
  // Adds the item from the URL to the cart once, then clears it from there.
  useEffect(() => {
    // The address may change only after the next render, and clearing it twice would lead back from the checkout.
    if (!pickedId || !products.length || handledSearch.current === search) return
    handledSearch.current = search
    // Without a variant in the URL, or with one that is not in the list, the product's first row
    // is taken.
    const row =
      products.find((one) => one.id === pickedId && one.variant_id === pickedVariant) ??
      products.find((one) => one.id === pickedId)
    if (row) cart.addPicked(row)
    // Also runs for an unknown product, so the address is cleared either way. Replacing the entry
    // keeps the Back button from returning to an address that would add the item again.
    setSearch({}, { replace: true })
  }, [search, pickedId, pickedVariant, products, cart.addPicked, setSearch])

  // Used by the catalogue, which needs the returned addition: only a truthy one clears its search
  // or marks it as served.
  const add: AddToCart = async (row, code) => {
    // A quantity that was typed before counts first, also without Enter.
    if (
      document.activeElement !== searchField.current &&
      document.activeElement instanceof HTMLInputElement
    ) {
      document.activeElement.blur()
    }
    const addition = await cart.add(row, code)
    // A refused addition leaves the dialog open.
    if (addition) setUnscanned(null)
    // Checked after the wait, since the blur above or a click in the meantime may have moved the
    // focus.
    if (document.activeElement !== searchField.current) focusOn(searchField.current)
    return addition
  }

  // Answers "*" in the empty search, and "*3" with Enter as count(3). The result tells the
  // catalogue whether that was dealt with: without a quantity, whether there is a field to focus;
  // with one, whether there is a line to set. On false the catalogue lets the "*" be typed, or
  // searches for the text.
  function count(quantity?: number): boolean {
    // The latest variant may have no line any more; then the last line of the cart counts.
    const line = items.find(({ variant_id }) => variant_id === cart.latest) ?? items.at(-1)
    // Compared with undefined, because "*0" arrives here as the number 0 and is a quantity too.
    if (quantity === undefined) quantityField.current?.focus()
    else if (line) cart.setQuantity(line.variant_id, quantity, true)
    return quantity === undefined ? quantityField.current !== null : line !== undefined
  }

  function checkout() {
    // Enter in the empty search comes here without looking at the cart.
    if (!items.length) return
    const handOff: CheckoutHandOff = {
      cartItems: items,
      storeDetails: store && toStoreDetails(store),
      checkoutKey: cart.checkoutKey(),
    }
    navigate(CHECKOUT, { state: handOff })
  }

  // On narrow screens the bar at the bottom shows the total while there are lines, and the last
  // sale only once the cart is empty, so the two never appear together.
  return (
    <div className="flex min-h-full flex-col gap-3 lg:h-full">
      <div className="relative flex min-h-0 flex-1 gap-4">
        <div className="flex min-w-0 flex-1 flex-col gap-3">
          <header className="relative mr-28 flex h-9 items-center gap-1 sm:gap-2 pointer-coarse:h-11 lg:mr-0">
            {mayOpen('/sales') && (
              <Link to="/sales" className={buttonStyles({ variant: 'ghost', className: 'px-2' })}>
                <ArrowLeft aria-hidden="true" />
                <span className="sm:hidden">Back</span>
                <span className="hidden sm:inline">Back to Sales</span>
              </Link>
            )}
            <h1 className="truncate font-semibold text-base text-ink tracking-tight sm:text-xl">
              New Transaction
            </h1>
            <MessageBanner
              message={
                message ?? (storeError ? { tone: 'danger', title: `Store Error: ${storeError}` } : null)
              }
            />
          </header>
          {!hasStore && isInitialized && !isLoading ? (
            <EmptyState
              icon={<Store />}
              title="No store selected. Please select a store to continue."
              className="flex-1 justify-center rounded-xl border border-line bg-surface"
            />
          ) : (
            <ProductCatalog
              products={products}
              onAddToCart={add}
              onUpdateQuantity={cart.setQuantity}
              cartItems={items}
              storeId={storeId}
              showBarcodeLookup={lookupOpen}
              onToggleBarcodeLookup={setLookupOpen}
              onMessage={showMessage}
              searchField={searchField}
              onEnter={checkout}
              onCount={count}
              instead={
                catalogue.isLoadingError ? (
                  <FailedState
                    title="Failed to load products. Please try again."
                    onRetry={() => void catalogue.refetch()}
                    retrying={catalogue.isFetching}
                  />
                ) : (
                  catalogue.isPending && (
                    <p role="status" className="flex items-center justify-center gap-2 py-12 text-ink-soft">
                      <Spinner />
                      {hasStore ? 'Loading products...' : 'Loading store...'}
                    </p>
                  )
                )
              }
            />
          )}
        </div>
        <div className="absolute top-0 right-0 flex min-h-0 lg:static">
          <CartDropdown
            items={items}
            onUpdateQuantity={cart.setQuantity}
            onCheckout={checkout}
            onClear={cart.clear}
            latest={cart.latest}
            lastSale={lastSale}
            quantityField={quantityField}
            onCounted={() => focusOn(searchField.current)}
          />
        </div>
      </div>

      {items.length > 0 && (
        <div className="sticky bottom-0 z-10 lg:hidden">
          <Button
            variant="primary"
            size="lg"
            className="w-full justify-between shadow-pop"
            onClick={checkout}
          >
            <span className="grid h-7 min-w-7 place-items-center rounded-full bg-white px-2 text-brand-700 text-sm tabular-nums">
              {unitsIn(items)}
            </span>
            <span className="tabular-nums">{formatPrice(cartSubtotal(items))}</span>
            <ArrowRight aria-label="Proceed to Checkout" />
          </Button>
        </div>
      )}
      {items.length === 0 && lastSale && (
        <div className="sticky bottom-0 z-10 lg:hidden">
          <LastSaleSummary
            sale={lastSale}
            className="rounded-xl border border-line bg-surface py-3 shadow-pop"
          />
        </div>
      )}

      {unscanned && (
        <Dialog
          size="sm"
          icon={<ScanBarcode />}
          title="Barcode Scanning Required"
          onClose={() => setUnscanned(null)}
          footer={
            <>
              <Button onClick={() => setUnscanned(null)}>Cancel</Button>
              <Button
                variant="primary"
                onClick={() => {
                  // The lookup opens under the search field at the top, which may be scrolled out
                  // of sight on a small screen.
                  setUnscanned(null)
                  setLookupOpen(true)
                  scrollTo({ top: 0, behavior: 'smooth' })
                }}
              >
                Open Barcode Lookup
              </Button>
            </>
          }
        >
          <p className="font-medium text-ink">{`${unscanned} uses barcode tracking.`}</p>
          <p className="mt-1 text-ink-soft">
            Please scan the barcode using a barcode scanner or use the Barcode Lookup feature to add this item
            to your cart.
          </p>
        </Dialog>
      )}
    </div>
  )
}

/**
 * Decides before NewSale mounts, so none of its effects touch a cart that is being paid. The
 * redirect replaces this entry, so Back from the checkout does not land here and bounce forward
 * again.
 */
export default function NewSalePage() {
  const memory = useSaleMemory()
  // Asked once per mount: a sale that becomes held while this page is open does not redirect it.
  const [isHeld] = useState(() => heldSale(memory.recall()) !== undefined)
  // The cart's payment is in progress or complete.
  return isHeld ? <Navigate replace to={CHECKOUT} /> : <NewSale />
}
