/*
 * Runs the checkout of one sale, from the cart that the till hands over to the recorded sale or
 * the way back. PosCheckoutPage picks the cart and its key, from a payment still held in the sale
 * memory or else from the navigation state, and returns to the till if neither fits the open
 * store. CheckoutScreen passes completeSale to useCheckout and hands the resulting checkout object
 * to the payment, customer, items and offers panels, which share it as their one state. Scans made
 * meanwhile go through useLateScan, which refuses them, or hands them to the till, depending on
 * how far the payment is.
 */
import { ArrowLeft } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { Navigate, useLocation, useNavigate } from 'react-router'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'
import { useCurrentStore } from '@/foundation/store/use-store'
import { toStoreDetails } from '@/services/checkout/cart'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useNotify, usePassingNotices } from '@/ui/use-notify'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { heldSale, useSaleMemory } from '../cart-memory'
import { isTouch } from '../focus'
import { dropHandedScans, handToTill } from '../handed-scans'
import { type CheckoutHandOff, NEW_SALE } from '../navigation-state'
import { useProducts } from '../use-products'
import { TILL_CODES, useScanHandler } from '../use-scan-handler'
import { CheckoutCustomerPicker } from './checkout-customer-picker'
import { CheckoutItemsList } from './checkout-items-list'
import { CheckoutOffersPanel } from './checkout-offers-panel'
import { PaymentColumn } from './payment-column'
import { type Checkout, useCheckout } from './use-checkout'
import { type SaleFailure, useSaleCompletion } from './use-sale-completion'

const CARD = 'rounded-xl border border-line bg-surface p-4'

/**
 * A further scan here goes into the cart, unless a payment is already in progress, and into the next one as soon as this
 * sale is being recorded. Returns a dialog to render.
 */
function useLateScan({ isFixed, isPrinting: isCompleting }: Checkout) {
  const navigate = useNavigate()
  const { storeId } = useCurrentStore()
  const { notifyWarning } = usePassingNotices()
  const { notifyError } = useNotify()
  const { products } = useProducts()
  const memory = useSaleMemory()
  // An empty cart in the sale memory counts as sold. It is a function so that each caller reads
  // the memory at that moment: a scan or an effect may run after the cart was emptied but before
  // the next render.
  const isSold = () => memory.recall().cart.length === 0
  // The order of the two conditions matters: after a sale the first one is false, so scans already
  // handed over are kept for the next cart. Only while this cart still stands are they dropped,
  // and the cashier is warned only if there were some. As an effect event it sees current values
  // without being a dependency of the effect below.
  const onRest = useEffectEvent(() => {
    if (!isSold() && dropHandedScans()) {
      notifyWarning('What was scanned since was not added', 'Scan it again after this sale.')
    }
  })
  // Runs after the first render too, not only when a completion ends, so scans left over from
  // before are dealt with as soon as this screen opens with an unsold cart.
  useEffect(() => {
    if (!isCompleting) onRest()
  }, [isCompleting])
  const { handleScan, choiceDialog } = useScanHandler(
    products,
    storeId,
    async (product, code) => {
      // Handed over before the navigation below, so that the scan is already waiting when the till
      // opens. While the sale is being recorded this is all that happens, and the screen stays.
      if (storeId) handToTill({ storeId, product, code })
      // After a sale the till opens by itself, and shows the change.
      if (!isCompleting && !isSold()) navigate(NEW_SALE, { replace: true })
      return null
    },
    ({ title, description }) => notifyError(title, description),
  )
  useBarcodeScanner({
    ...TILL_CODES,
    onScan(code) {
      // A scan is refused only if all three hold. With a payment pending and the cart unsold it
      // gets the warning, but once completion has begun the same scan is accepted although isFixed
      // may still be true, because it then belongs to the next sale.
      if (isFixed && !isCompleting && !isSold())
        notifyWarning('This was not added', 'Finish or cancel the payment first.')
      else void handleScan(code)
    },
  })
  return choiceDialog
}

/** What the cashier does about a sale that was not completed. */
function adviceOn({ isUnanswered, stock, lacksUnit }: SaleFailure, isPaid: boolean): string | false {
  // The first match wins. An unanswered request comes first because nobody knows yet whether the
  // sale exists, so advice about stock or units would be premature.
  if (isUnanswered) return 'Check the connection and complete the sale again. It is never recorded twice.'
  if (stock) return 'Tell the customer, and complete the sale again: it goes without the free item.'
  if (lacksUnit) {
    return `Go back and scan another one in its place.${isPaid ? ' The payment waits for the new sale: pick it there.' : ''}`
  }
  // Gives false for an unpaid sale, so the notice then shows just its title.
  return isPaid && 'The customer has paid already. If the sale can not be completed, refund them.'
}

function CheckoutScreen({ cartItems, storeDetails, checkoutKey }: CheckoutHandOff) {
  const navigate = useNavigate()
  const { storeName } = useCurrentStore()
  const { completeSale, error } = useSaleCompletion(storeDetails)
  const { confirm, dialog } = useConfirmDialog()
  const checkout = useCheckout({ checkoutKey, cartItems, onComplete: completeSale })
  const { isFixed, paid, refund, heldNote } = checkout
  const choiceDialog = useLateScan(checkout)
  // Only a fixed checkout is guarded: before a payment has started, leaving loses nothing that the
  // till can't hand over again.
  useUnsavedChangesGuard(isFixed)
  const header = useRef<HTMLElement>(null)
  const payment = useRef<HTMLFormElement>(null)
  useEffect(() => {
    // The notices stand right below the header, which may be scrolled out of view on a small
    // screen. With 'nearest' nothing moves if the header is visible already.
    if (error || refund || heldNote) header.current?.scrollIntoView({ block: 'nearest' })
  }, [error, refund, heldNote])

  /** What is typed for the payment, else its button. */
  const findPaymentField = () =>
    isTouch() ? null : (payment.current?.querySelector<HTMLElement>('input, [type=submit]') ?? null)

  // Serves both the back button and the payment column, so that each way out asks the same
  // question first.
  async function leaveCheckout() {
    // Money that was received but not yet used for a sale counts as paid here too, though paid is
    // still null then.
    const isPaid = paid !== null || checkout.isReceived
    // A reloaded page has a payment without knowing what became of its sale. Cash is only held while that is so.
    const isUnanswered = error?.isUnanswered || (paid && (!error || paid.details.provider === 'cash'))
    // Three cases: a paid sale with no error, as after a reload, counts as unanswered and sends
    // the cashier to the sales history. A payment other than cash whose sale was refused with an
    // answer gets the second text, as its money is known to be unclaimed. Cash gets the first text
    // either way.
    const refundNote = isUnanswered
      ? 'The sale may have been recorded. Look for it in the sales history before you refund the customer or sell these goods again.'
      : 'The payment is kept under Unclaimed payments in the transaction history, until a sale uses it or you give it back.'
    // Without a fixed payment the dialog is skipped, as || stops at the first true value.
    const isSure =
      !isFixed ||
      (await confirm({
        title: isPaid ? 'The customer has already paid' : 'A payment is on its way',
        undo: isPaid
          ? refundNote
          : 'If the customer still pays, you find the payment under Unclaimed payments in the transaction history. Leave anyway?',
        confirmLabel: 'Leave',
        cancelLabel: 'Stay',
        tone: 'danger',
      }))
    if (!isSure) return
    // Reached only once leaving is certain, so a cashier who chooses to stay keeps the payment and
    // its wait untouched. The navigation then replaces the history entry, and Back doesn't lead to
    // this checkout again.
    checkout.leavePayment()
    navigate(NEW_SALE, { replace: true })
  }

  // On narrow screens the first wrapper is display: contents, so the header and the notices become
  // grid items of their own above the payment. From lg on, the payment column takes the right side
  // across both rows.
  return (
    <div className="grid grid-cols-1 gap-x-4 gap-y-3 lg:h-full lg:grid-cols-[minmax(0,1fr)_22rem] lg:grid-rows-[auto_minmax(0,1fr)] xl:grid-cols-[minmax(0,1fr)_28rem]">
      <div className="contents flex-col gap-3 lg:flex">
        <header ref={header} className="flex items-center gap-2">
          <IconButton
            label="Back to New Transaction"
            icon={<ArrowLeft />}
            disabled={checkout.isPrinting}
            onClick={leaveCheckout}
          />
          <div className="min-w-0">
            <h1 className="font-semibold text-ink text-xl leading-6 tracking-tight">Checkout</h1>
            <p className="truncate text-ink-soft leading-4">
              {storeName || storeDetails?.storeName || 'Checkout'}
            </p>
          </div>
        </header>
        {error && (
          <Notice tone="danger" title={error.text}>
            {adviceOn(error, paid !== null)}
          </Notice>
        )}
        {heldNote && <Notice tone="danger" title={heldNote} />}
        {refund && (
          <Notice tone="danger" title={refund.title}>
            {`It has no sale yet. To use it for this one, press “${refund.method}” and pick the payment. Otherwise give it back to the customer.`}
          </Notice>
        )}
      </div>
      <PaymentColumn ref={payment} checkout={checkout} onLeave={leaveCheckout} className="lg:row-span-2" />
      <div className="flex min-w-0 flex-col gap-3 lg:overflow-y-auto">
        <div className={cn(CARD, 'flex flex-col gap-4')}>
          <CheckoutCustomerPicker
            customers={checkout.customers}
            selected={checkout.selectedCustomer}
            onChange={checkout.handleCustomerChange}
            onMissing={checkout.readCustomersAgain}
            findNext={findPaymentField}
            disabled={isFixed}
          />
          <CheckoutItemsList
            cart={checkout.cart}
            freeItems={checkout.freeItems}
            newPrices={checkout.totals.newPrices}
            isSold={checkout.isPrinting}
          />
        </div>
        <div className={CARD}>
          <CheckoutOffersPanel offers={checkout} totals={checkout.totals} disabled={isFixed} />
        </div>
      </div>
      {dialog}
      {choiceDialog}
    </div>
  )
}

export default function PosCheckoutPage() {
  const { state }: { state: CheckoutHandOff | null } = useLocation()
  const { store, storeId } = useCurrentStore()
  const memory = useSaleMemory()
  // Read once, when the page opens, since recall is passed as the initializer of the state.
  // Completing the sale empties the cart in memory, and a fresh read on a later render could take
  // the cashier off this screen in the middle of it.
  const [keptSale] = useState(memory.recall)
  const heldTender = heldSale(keptSale)
  // Back and Forward also lead to checkouts whose cart was changed or sold since.
  const handOff = state?.checkoutKey === keptSale.checkoutKey ? state : null
  // Cart and key fall back in the same order, so they come from the same sale. A held payment goes
  // first because it was asked for exactly that cart. With neither, the empty list and the missing
  // key lead to the redirect below.
  const cartItems = heldTender?.cart ?? handOff?.cartItems ?? []
  const checkoutKey = heldTender?.details.checkoutKey ?? handOff?.checkoutKey
  // Another store was opened since, or there is no cart at all.
  if (!checkoutKey || !cartItems.some(({ store_id }) => store_id === storeId)) {
    // An empty cart ends up here as well, because some() is false for an empty list.
    return <Navigate replace to={NEW_SALE} />
  }
  // A sale restored from memory may have no navigation state; the details of the open store then
  // take their place.
  return (
    <CheckoutScreen
      cartItems={cartItems}
      storeDetails={state?.storeDetails ?? (store && toStoreDetails(store))}
      checkoutKey={checkoutKey}
    />
  )
}
