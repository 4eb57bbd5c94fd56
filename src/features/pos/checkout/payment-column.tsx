/*
 * Takes the payment for a sale: the summary and the payment details scroll, and a footer holds the
 * total and the primary button. The state lives in `checkout`, and on each render `nextStep`
 * derives from it what the button says and does. A submit of the form runs that same step, so
 * button and Enter can't differ. A method that has to be asked for first goes through its own step
 * before the one that completes the sale. Effects hand the focus to the button once there is
 * nothing left to type.
 */
import { type FormEvent, type Ref, useEffect, useRef } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { describePaymentMethod } from '@/services/payments/payment-methods'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { countFromNow } from '@/ui/double-taps'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { focusOn } from '../focus'
import { CheckoutTotalsSummary } from './checkout-totals-summary'
import { PaymentMethodGrid } from './payment-method-grid'
import { LatePayments, OfferedPayments, ReceivedPayments } from './received-payments'
import { TenderDetails } from './tender-details'
import type { Checkout } from './use-checkout'

const HEADING = 'font-semibold text-ink'

function Failure({ title, reason, onRetry }: { title: string; reason?: string; onRetry: () => void }) {
  const retry = (
    <Button size="sm" onClick={onRetry}>
      Try again
    </Button>
  )
  return (
    <Notice tone="danger" title={title} action={retry}>
      {reason}
    </Notice>
  )
}

/**
 * `busy` and `disabled` may both be true. The button is then passed as busy only, because its
 * `disabled` is withheld while `busy` holds.
 */
interface NextStep {
  label: string
  busy: boolean
  disabled: boolean
  /**
   * Called without arguments, so whatever the step needs must already be in `checkout`.
   */
  take: () => void
}

/** The current action of the primary button and of Enter. */
function nextStep(checkout: Checkout): NextStep {
  const { selectedPayment: method, paid, isPrinting, isProcessingPayment: busy, canStart } = checkout
  // Money that is paid or received rules out both starting steps, whatever the method, so the
  // customer isn't asked a second time and the button completes the sale.
  if (!paid && !checkout.isReceived && checkout.usesOwnButton) {
    // Only a payment page that requires a receipt address makes the email count. It is trimmed
    // below, so a field with nothing but spaces keeps the button disabled.
    const needsEmail = describePaymentMethod(method)?.page?.receiptEmail === 'required'
    return {
      label: checkout.isAwaited ? 'Processing Payment...' : busy ? 'Preparing…' : 'Show QR to customer',
      busy,
      disabled: !canStart || (needsEmail && !checkout.customerEmail.trim()),
      take: checkout.startQrPayment,
    }
  }
  // Once this payment is awaited the case no longer applies, and the button falls through to
  // "Complete Payment". The step above differs: it stays in place while its payment is awaited and
  // only changes its label.
  if (!paid && !checkout.isReceived && method === 'mpesa_c2b' && !checkout.isAwaited) {
    return { label: 'Wait for M-Pesa payment', busy, disabled: !canStart, take: checkout.startC2BFlow }
  }
  // Printing is tested first, so a sale being completed says so even if a payment is still marked
  // as processing. Cash ends up here directly, as long as it doesn't use its own button.
  return {
    label: isPrinting ? 'Completing Sale...' : busy ? 'Processing Payment...' : 'Complete Payment',
    busy: isPrinting || busy,
    disabled: checkout.isCompleteDisabled,
    take: checkout.handleComplete,
  }
}

/**
 * An empty list is no failure: it goes on to the grid, which has its own message for a store
 * without methods.
 */
function Methods({ checkout }: { checkout: Checkout }) {
  // This comes before the failure, so an error shows only once `arePaymentsKnown` is true.
  if (!checkout.arePaymentsKnown) return <Skeleton className="h-11" />
  if (checkout.paymentsFailed) {
    return <Failure title="The payment methods could not be loaded." onRetry={checkout.retryPayments} />
  }
  return (
    <PaymentMethodGrid
      methods={checkout.availablePaymentMethods}
      selected={checkout.selectedPayment}
      onSelect={checkout.setSelectedPayment}
      disabled={checkout.isFixed}
    />
  )
}

/**
 * The returns go from most to least settled: paid, nothing left to pay, received, and only then
 * the choice of a method. A sale that is already paid therefore can't offer the methods again.
 */
function Tender({ checkout }: { checkout: Checkout }) {
  const { formatPrice } = useCurrency()
  const { selectedPayment: method, paid, isAwaited, isCovered } = checkout
  // Attached only while a method is selected. Without one it is null, and the effect below does
  // nothing.
  const details = useRef<HTMLElement>(null)
  // On a low screen it is the summary that gives way, not what has to be typed or shown to the customer.
  const shownState = `${method} ${isAwaited} ${checkout.due} ${checkout.offered.length}`
  // The four parts are joined so that a change of one is enough to scroll. If the amount due falls
  // from 20 to 15, "cash false 20 0" becomes "cash false 15 0" and the section is brought into
  // view again. The condition is always met, as the string holds at least its spaces. With
  // 'nearest' a section that is fully visible doesn't move.
  useEffect(() => {
    if (shownState) details.current?.scrollIntoView({ block: 'nearest' })
  }, [shownState])

  // Paid but not printing means that the money is in and the sale is still open, hence the warning
  // tone. The same notice turns to success while the sale is being completed.
  if (paid) {
    const { total, reference } = paid.details
    return (
      <Notice
        tone={checkout.isPrinting ? 'success' : 'warning'}
        title={`The customer has paid ${formatPrice(total)}.`}
      >
        {!checkout.isPrinting &&
          `Complete the sale with this payment${reference ? ` (${reference})` : ''}, or refund it. It is not charged again.`}
      </Notice>
    )
  }
  if (isCovered) return <Notice tone="success" title="Nothing is left to pay." />
  if (checkout.isReceived) return <ReceivedPayments checkout={checkout} />
  // The key gives each method a fresh `TenderDetails`, so local state from one method isn't
  // carried into the next. The choice of methods is hidden while a payment is awaited, but its
  // details stay.
  return (
    <>
      {!isAwaited && (
        <section className="flex flex-col gap-2">
          <h2 className={HEADING}>Select Payment Method</h2>
          <Methods checkout={checkout} />
        </section>
      )}
      {method && (
        <section ref={details} className="flex scroll-mb-36 flex-col gap-2 lg:scroll-mb-4">
          <h2 className={HEADING}>Payment Details</h2>
          {checkout.selectedPaymentIsSandbox && (
            <Notice tone="warning" title="Test mode — no real payment will be taken.">
              This provider is configured with sandbox/test credentials. Switch it to live in Settings →
              Payments before charging real customers.
            </Notice>
          )}
          <ReceivedPayments checkout={checkout} />
          <TenderDetails key={method} checkout={checkout} />
        </section>
      )}
      {method === 'cash' ? <LatePayments checkout={checkout} /> : <OfferedPayments checkout={checkout} />}
    </>
  )
}

interface PaymentColumnProps {
  ref: Ref<HTMLFormElement>
  checkout: Checkout
  onLeave: () => void
  className?: string
}

/** The column that takes the money. Its total and its button never leave the screen. */
export function PaymentColumn({ ref, checkout, onLeave, className }: PaymentColumnProps) {
  const { formatPrice } = useCurrency()
  const { totals, due, change, isPrinting, totalsFailure } = checkout
  const next = nextStep(checkout)
  const button = useRef<HTMLButtonElement>(null)
  // Kept as a boolean so that the effect below runs when the money arrives and not with each new
  // `paid` object. It also runs on mounting, for a sale whose money was there before.
  const isMoneyThere = checkout.isReceived || checkout.paid !== null
  useEffect(() => {
    if (isMoneyThere) focusOn(button.current)
  }, [isMoneyThere])
  // The focus is on the body when no element holds it. Only then is it moved, so a cashier who is
  // typing in another field isn't interrupted.
  useEffect(() => {
    // The field for cash has gone, and the focus with it.
    if (checkout.isCovered && document.activeElement === document.body) focusOn(button.current)
  }, [checkout.isCovered])

  // Runs each time the button becomes usable, and on mounting if it is usable from the start. A
  // new label alone doesn't restart the count.
  useEffect(() => {
    // It stands where "Proceed to Checkout" was, and whoever presses that again must not sell by it.
    if (!next.disabled) countFromNow()
  }, [next.disabled])

  function submit(event: FormEvent) {
    event.preventDefault()
    next.take()
  }

  // A failure of the totals is tested before a missing `due`, or its "Try again" could stay hidden
  // behind the skeleton. In the footer the two extra amounts exclude each other: one needs
  // received payments, the other needs none. For cash a `change` of -5 reads "Still to pay" 5 and
  // one of 5 reads "Change" 5, and with `due` at null or 0 neither is shown.
  return (
    <form
      ref={ref}
      onSubmit={submit}
      // The Enter that opened the checkout may still be held down.
      onKeyDown={(event) => event.key === 'Enter' && event.repeat && event.preventDefault()}
      aria-label="Sales Summary"
      className={cn('flex min-h-0 flex-col rounded-xl border border-line bg-surface', className)}
    >
      <div className="flex min-h-0 flex-1 flex-col gap-4 p-4 lg:overflow-y-auto">
        <section className="flex flex-col gap-2">
          <h2 className={HEADING}>Sales Summary</h2>
          {totalsFailure !== null ? (
            <Failure
              title="The total could not be worked out."
              reason={totalsFailure}
              onRetry={checkout.retryTotals}
            />
          ) : due === null ? (
            <Skeleton className="h-11" />
          ) : (
            // A payment from before a reload was asked with offers that are no longer on the screen.
            totals.total === due && (
              <CheckoutTotalsSummary
                totals={totals}
                chosen={checkout.chosen}
                showsTax={checkout.taxSettings?.display_tax_breakdown === true}
              />
            )
          )}
          {checkout.lacksTaxQuote && (
            <p className="text-warning-ink">
              {`The tax service gave no tax for this sale. It is charged at the store's own rate, ${totals.taxRate}%.`}
            </p>
          )}
        </section>
        <Tender checkout={checkout} />
      </div>
      <footer className="sticky -bottom-4 rounded-b-xl border-line border-t bg-surface px-4 pt-3 pb-[calc(1rem+var(--safe-bottom))] sm:-bottom-6">
        {checkout.offersFailed && !checkout.isFixed && (
          // In view on a phone, too: the total may be too high.
          <div className="mb-3">
            <Failure title="The offers could not be loaded." onRetry={checkout.retryOffers} />
          </div>
        )}
        <dl
          className="mb-3 flex flex-row-reverse flex-wrap items-end justify-between gap-x-4 tabular-nums"
          aria-live="polite"
        >
          <div className="text-right">
            <dt className="text-ink-soft">Total</dt>
            <dd className="font-semibold text-2xl text-ink tracking-tight">
              {due === null ? '…' : formatPrice(due)}
            </dd>
          </div>
          {checkout.received.length > 0 && checkout.missing > 0 && (
            <div>
              <dt className="text-ink-soft">Still to pay</dt>
              <dd className="font-semibold text-2xl text-danger-ink tracking-tight">
                {formatPrice(checkout.missing)}
              </dd>
            </div>
          )}
          {checkout.selectedPayment === 'cash' && checkout.received.length === 0 && Boolean(due) && (
            <div>
              <dt className="text-ink-soft">{change < 0 ? 'Still to pay' : 'Change'}</dt>
              <dd
                className={cn(
                  'font-semibold text-2xl tracking-tight',
                  change < 0 ? 'text-danger-ink' : 'text-success-ink',
                )}
              >
                {formatPrice(Math.abs(change))}
              </dd>
            </div>
          )}
        </dl>
        <div className="flex gap-2">
          <Button size="lg" className="px-4" onClick={onLeave} disabled={isPrinting}>
            Cancel
          </Button>
          <Button
            ref={button}
            type="submit"
            data-deliberate
            variant="primary"
            size="lg"
            className="min-w-0 flex-1 px-2"
            busy={next.busy}
            disabled={next.disabled && !next.busy}
          >
            {next.label}
          </Button>
        </div>
      </footer>
    </form>
  )
}
