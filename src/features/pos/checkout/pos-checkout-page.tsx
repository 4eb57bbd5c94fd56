import { ArrowLeft } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Navigate, useLocation, useNavigate } from 'react-router'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'
import { newId } from '@/foundation/new-id'
import { useCurrency } from '@/foundation/use-currency'
import { useCurrentStore } from '@/foundation/use-store'
import type { InventoryItem } from '@/services/product-records'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useNotify } from '@/ui/use-notify'
import { focusOn } from '../focus'
import { type CheckoutHandOff, NEW_SALE, type NewSaleState } from '../routes'
import { useProducts } from '../use-products'
import { useScanHandler } from '../use-scan-handler'
import { CheckoutCustomerPicker } from './checkout-customer-picker'
import { CheckoutItemsList } from './checkout-items-list'
import { CheckoutOffersPanel } from './checkout-offers-panel'
import { CheckoutTotalsSummary } from './checkout-totals-summary'
import { PaymentMethodGrid } from './payment-method-grid'
import { TenderDetails } from './tender-details'
import { type Checkout, useCheckout } from './use-checkout'
import { useSaleCompletion } from './use-sale-completion'

const NO_PRODUCTS: InventoryItem[] = []

/** One thing more that is scanned here goes into the cart, unless a payment is on its way already. */
function useLateScan(isFixed: boolean) {
  const navigate = useNavigate()
  const { storeId } = useCurrentStore()
  const { notifyError, notifyWarning } = useNotify()
  const { data: products = NO_PRODUCTS } = useProducts()
  const { handleScan } = useScanHandler(
    products,
    storeId,
    async (scannedProduct, scannedBarcode) => {
      const state: NewSaleState = { scannedProduct, scannedBarcode }
      navigate(NEW_SALE, { replace: true, state })
      return false
    },
    ({ title, description }) => notifyError(title, description),
  )
  useBarcodeScanner({
    onScan(code) {
      if (isFixed) notifyWarning('This was not added', 'Finish or cancel the payment first.')
      else void handleScan(code)
    },
  })
}

/** Asks before the page is closed over a payment. */
function useClosingGuard(isFixed: boolean) {
  useEffect(() => {
    if (!isFixed) return
    const hold = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', hold)
    return () => window.removeEventListener('beforeunload', hold)
  }, [isFixed])
}

interface PayingProps {
  checkout: Checkout
  onLeave: () => void
}

/** The column that takes the money. Its total and its button never leave the screen. */
function Paying({ checkout, onLeave }: PayingProps) {
  const { formatPrice } = useCurrency()
  const { selectedPayment: method, totals, paid, isPrinting, change, c2bConfirmed } = checkout
  const complete = useRef<HTMLButtonElement>(null)
  const isReady = c2bConfirmed !== null || paid !== null
  useEffect(() => {
    if (isReady) focusOn(complete.current)
  }, [isReady])

  function submit(event: FormEvent) {
    event.preventDefault()
    if (paid || !checkout.usesOwnButton) {
      if (method === 'mpesa_c2b' && !paid && !c2bConfirmed) void checkout.startC2BFlow()
      else void checkout.handleComplete()
    } else void checkout.startQrPayment()
  }

  return (
    <form
      onSubmit={submit}
      aria-label="Sales Summary"
      className="flex min-h-0 flex-col rounded-xl border border-line bg-surface lg:order-last lg:w-104 lg:shrink-0"
    >
      <div className="flex min-h-0 flex-1 flex-col gap-5 p-4 lg:overflow-y-auto">
        <section className="flex flex-col gap-3">
          <h2 className="font-semibold text-ink">Sales Summary</h2>
          {checkout.totalsFailed ? (
            <Notice
              tone="danger"
              title="The total could not be worked out."
              action={
                <Button size="sm" onClick={checkout.retryTotals}>
                  Try again
                </Button>
              }
            />
          ) : (
            <CheckoutTotalsSummary
              totals={totals}
              chosen={checkout.chosen}
              taxSettings={checkout.taxSettings}
            />
          )}
        </section>
        {paid && !isPrinting ? (
          <Notice tone="warning" title={`The customer has paid ${formatPrice(paid.details.total)}.`}>
            {`Complete the sale with this payment${paid.details.reference ? ` (${paid.details.reference})` : ''}, or refund it. It is not charged again.`}
          </Notice>
        ) : (
          <>
            <section className="flex flex-col gap-3">
              <h2 className="font-semibold text-ink">Select Payment Method</h2>
              {checkout.arePaymentsKnown ? (
                <PaymentMethodGrid
                  methods={checkout.availablePaymentMethods}
                  selected={method}
                  onSelect={checkout.setSelectedPayment}
                  disabled={checkout.isFixed}
                />
              ) : (
                <Skeleton className="h-12" />
              )}
            </section>
            {method && (
              <section className="flex flex-col gap-3">
                <h2 className="font-semibold text-ink">Payment Details</h2>
                {checkout.selectedPaymentIsSandbox && (
                  <Notice tone="warning" title="Test mode — no real payment will be taken.">
                    This provider is configured with sandbox/test credentials. Switch it to live in Settings →
                    Payments before charging real customers.
                  </Notice>
                )}
                <TenderDetails key={method} checkout={checkout} />
              </section>
            )}
          </>
        )}
      </div>
      <footer className="sticky bottom-0 rounded-b-xl border-line border-t bg-surface p-4 pb-[calc(1rem+var(--safe-bottom))]">
        <dl className="mb-3 flex flex-col gap-0.5" aria-live="polite">
          <div className="flex items-baseline justify-between gap-3">
            <dt className="font-medium text-ink">Total</dt>
            <dd className="font-semibold text-2xl text-ink tracking-tight tabular-nums">
              {totals.total || checkout.isCurrent ? formatPrice(totals.total) : '…'}
            </dd>
          </div>
          {method === 'cash' && (
            <div className="flex items-baseline justify-between gap-3">
              <dt className="text-ink-soft">{change < 0 ? 'Still to pay' : 'Change'}</dt>
              <dd
                className={
                  change < 0
                    ? 'font-semibold text-danger-ink text-lg tabular-nums'
                    : 'font-semibold text-lg text-success-ink tabular-nums'
                }
              >
                {formatPrice(Math.abs(change))}
              </dd>
            </div>
          )}
        </dl>
        <div className="flex gap-2">
          <Button size="lg" onClick={onLeave} disabled={isPrinting}>
            Cancel
          </Button>
          {(!checkout.usesOwnButton || paid) && (
            <Button
              ref={complete}
              type="submit"
              variant="primary"
              size="lg"
              className="min-w-0 flex-1"
              busy={isPrinting || (checkout.isProcessingPayment && method === 'mpesa')}
              disabled={checkout.isCompleteDisabled && !isPrinting && !checkout.isProcessingPayment}
            >
              {isPrinting
                ? 'Completing Sale...'
                : checkout.isProcessingPayment
                  ? 'Processing Payment...'
                  : 'Complete Payment'}
            </Button>
          )}
        </div>
      </footer>
    </form>
  )
}

function CheckoutScreen({ cartItems, storeDetails, checkoutKey }: CheckoutHandOff) {
  const navigate = useNavigate()
  const { storeName } = useCurrentStore()
  const { completeSale, error } = useSaleCompletion(storeDetails)
  const { confirm, dialog } = useConfirmDialog()
  const checkout = useCheckout({
    checkoutKey,
    cartItems,
    onComplete: (tender, cart) => completeSale(tender, cart, checkout.customer),
  })
  const { isFixed, paid } = checkout
  useLateScan(isFixed)
  useClosingGuard(isFixed)

  async function leave() {
    const isSure =
      !isFixed ||
      (await confirm({
        title: paid ? 'The customer has already paid' : 'A payment is on its way',
        message: paid
          ? 'If you leave without completing the sale, refund the customer.'
          : 'If the customer still pays after you leave, the sale will be missing. Leave anyway?',
        confirmLabel: 'Leave',
        cancelLabel: 'Stay',
        tone: 'danger',
      }))
    if (isSure) navigate(NEW_SALE, { replace: true })
  }

  return (
    <div className="flex flex-col gap-3 lg:h-full">
      <header className="flex items-center gap-2">
        <IconButton
          label="Back to New Transaction"
          icon={<ArrowLeft />}
          disabled={checkout.isPrinting}
          onClick={leave}
        />
        <div className="min-w-0">
          <h1 className="font-semibold text-ink text-xl leading-6 tracking-tight">Checkout</h1>
          <p className="truncate text-ink-soft leading-4">
            {storeName || storeDetails?.storeName || 'Checkout'}
          </p>
        </div>
      </header>
      {error && (
        <Notice tone="danger" title={error} className="sticky top-0 z-10 lg:static">
          {paid && 'The customer has paid already. If the sale can not be completed, refund them.'}
        </Notice>
      )}
      <div className="flex min-h-0 flex-1 flex-col gap-4 lg:flex-row">
        <Paying checkout={checkout} onLeave={leave} />
        <div className="flex min-w-0 flex-1 flex-col gap-4 lg:overflow-y-auto">
          <div className="flex flex-col gap-4 rounded-xl border border-line bg-surface p-4">
            <CheckoutCustomerPicker
              customers={checkout.customers}
              selected={checkout.selectedCustomer}
              onChange={checkout.handleCustomerChange}
              disabled={isFixed}
            />
            <CheckoutItemsList
              cart={checkout.cart}
              freeItems={checkout.freeItems}
              newPrices={checkout.totals.newPrices}
            />
          </div>
          <div className="rounded-xl border border-line bg-surface p-4">
            <CheckoutOffersPanel offers={checkout} totals={checkout.totals} disabled={isFixed} />
          </div>
        </div>
      </div>
      {dialog}
    </div>
  )
}

export default function PosCheckoutPage() {
  const { state }: { state: Partial<CheckoutHandOff> | null } = useLocation()
  const [ownKey] = useState(newId)
  if (!state?.cartItems?.length) return <Navigate replace to={NEW_SALE} />
  return (
    <CheckoutScreen
      cartItems={state.cartItems}
      storeDetails={state.storeDetails ?? null}
      checkoutKey={state.checkoutKey ?? ownKey}
    />
  )
}
