/*
 * Shows the inputs and instructions for whichever payment method is selected. TenderDetails puts a
 * warning about a silent provider above them where needed, and MethodDetails looks up the panel of
 * a direct method or falls back to the QR panel for the others. The panels keep no payment state
 * of their own: what is typed goes into the checkout object, and its waiting flags decide whether
 * a panel shows a form or a wait.
 */
import { type ComponentType, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { formatMoney } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { type DirectMethod, describePaymentMethod, isDirectMethod } from '@/services/payments/payment-methods'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { MoneyInput } from '@/ui/money-input'
import { moneyText, unreadAmount } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { isTouch } from '../focus'
import { likelyCash } from './cash'
import { MaybePaid, QrPaymentPanel } from './qr-payment-panel'
import type { Checkout } from './use-checkout'
import { Waiting } from './waiting'

function CashDetails({ checkout }: { checkout: Checkout }) {
  const { formatPrice, currencySymbol } = useCurrency()
  const { cashAmount, setCashAmount, isCashExact, totals } = checkout
  const field = useRef<HTMLInputElement>(null)
  // Runs when the amount changes while it is the exact sum, for example after an offer changed the
  // total. It selects only if the field has the focus already, so the cursor is never taken from
  // another input.
  useEffect(() => {
    // The prefilled value is replaced by the first digit typed.
    if (isCashExact && cashAmount && document.activeElement === field.current) field.current?.select()
  }, [isCashExact, cashAmount])
  return (
    <div className="flex flex-col gap-2">
      <Field label="Cash Amount" error={unreadAmount(cashAmount, 2)}>
        <MoneyInput
          ref={field}
          autoFocus={!isTouch()}
          digits={2}
          currency={currencySymbol}
          placeholder="Enter amount received"
          size="lg"
          value={cashAmount}
          onValueChange={setCashAmount}
          className="font-medium"
        />
      </Field>
      <div className="flex flex-wrap gap-2">
        {likelyCash(totals.total).map((sum) => (
          <Button
            key={sum}
            className="flex-auto px-1.5 tabular-nums"
            onClick={() => {
              // At once, as the focus marks what is in the field.
              flushSync(() => setCashAmount(moneyText(sum, 2)))
              // On a touch device the focus would bring up the on-screen keyboard, which nobody
              // needs after tapping a sum.
              if (!isTouch()) field.current?.focus()
            }}
          >
            {formatPrice(sum, { decimals: 0 })}
          </Button>
        ))}
      </div>
    </div>
  )
}

/**
 * Read-only once the checkout is fixed, so the number on screen stays the one the payment was
 * asked for.
 */
function PhoneField({ checkout, label, aside }: { checkout: Checkout; label: string; aside?: string }) {
  return (
    <Field label={label} aside={aside}>
      <Input
        type="tel"
        autoFocus={!isTouch()}
        placeholder="0712345678"
        autoComplete="off"
        size="lg"
        // A scanned code is no phone number.
        data-scanner-input="true"
        readOnly={checkout.isFixed}
        value={checkout.phoneNumber}
        onValueChange={checkout.setPhoneNumber}
      />
    </Field>
  )
}

/**
 * A push prompt shares the waiting flag and the cancel action of the QR payments, so both end the
 * same way.
 */
function PushDetails({ checkout }: { checkout: Checkout }) {
  return (
    <div className="flex flex-col gap-2">
      <PhoneField checkout={checkout} label="Phone Number" />
      {checkout.qrWaiting ? (
        <Waiting text="Waiting for customer confirmation…" onStop={checkout.cancelQrPayment} />
      ) : (
        <p className="text-ink-soft">The customer receives an STK prompt on their phone.</p>
      )}
    </div>
  )
}

/** M-Pesa reports within seconds, and once: what the server didn't hear then never arrives. */
const LONGEST_REPORT_MS = 120_000

/**
 * Has two faces: before the wait it shows where to pay and takes an optional phone number, and
 * during the wait it shows the same number with the amount asked for. After two minutes of waiting
 * a notice on what to do joins it.
 */
function TillDetails({ checkout }: { checkout: Checkout }) {
  const { formatPrice, currency } = useCurrency()
  const { c2bWaiting, missing } = checkout
  // Follows c2bWaiting with a delay, so it turns true only after the wait has lasted 120 seconds.
  // A payment that is reported sooner ends the wait without the notice.
  const isOverdue = useDebouncedValue(c2bWaiting, LONGEST_REPORT_MS)
  // An empty number shows as a dash too, since || also replaces an empty string.
  const number = checkout.paymentSettings?.mpesa_business_number || '—'
  // Customers can't pay cents by M-Pesa.
  const total =
    checkout.due === null ? '…' : formatPrice(currency.code === 'KES' ? Math.ceil(missing) : missing)
  // In a store with another currency the price and the sum to pay differ: the form shows the price
  // in the store's money, while the wait names the shillings that the customer has to enter. In a
  // KES store both are the same, so 156.59 reads as 157 in either place.
  const asked =
    currency.code === 'KES' ? total : formatMoney(checkout.shillings, { code: 'KES', symbol: 'KSh' })

  if (c2bWaiting) {
    return (
      <div className="flex flex-col gap-2">
        <p className="text-ink-soft">Ask the customer to pay:</p>
        <p className="font-semibold text-ink text-lg tabular-nums">{`Till/Paybill ${number} · Amount ${asked}`}</p>
        <Waiting text="Waiting for the M-Pesa confirmation…" onStop={checkout.cancelQrPayment} />
        {isOverdue && (
          <Notice tone="warning" title="Has the customer paid?">
            If their phone shows M-Pesa's message and the payment isn't listed here, search for its code in
            Transaction History first: another till may have taken it, and its customer still has to pay. If
            no sale has the code, the report was missed and won't come again: keep the code, as whoever does
            the books has to move the amount from cash to the bank. Take the sale as cash in either case.
          </Notice>
        )}
      </div>
    )
  }
  return (
    <div className="flex flex-col gap-3">
      <p>
        <span className="block font-medium text-ink">{`Pay to Till/Paybill ${number}`}</span>
        <span className="text-ink-soft tabular-nums">{`Amount: ${total}`}</span>
      </p>
      <PhoneField checkout={checkout} label="Customer Phone" aside="(optional — improves matching)" />
    </div>
  )
}

/**
 * Typed as a full record, so a new direct method doesn't compile until it has a panel here.
 */
const DETAILS: Record<DirectMethod, ComponentType<{ checkout: Checkout }>> = {
  cash: CashDetails,
  mpesa: PushDetails,
  mpesa_c2b: TillDetails,
}

function MethodDetails({ checkout }: { checkout: Checkout }) {
  const { selectedPayment: method, customProviderName } = checkout
  if (isDirectMethod(method)) {
    // The component comes from a constant table, so React keeps its state between renders and
    // mounts a fresh one only when the method changes.
    const Details = DETAILS[method]
    return <Details checkout={checkout} />
  }
  // Falls back from the store's own name for the provider to the known label, and then to the bare
  // method key, so the customer is never shown a blank for an unknown method.
  const label = customProviderName ?? describePaymentMethod(method)?.label ?? method
  return <QrPaymentPanel checkout={checkout} label={label} />
}

/** The inputs of the selected payment method. */
export function TenderDetails({ checkout }: { checkout: Checkout }) {
  // The warning is left to the QR panel while the payment is awaited, so it doesn't appear twice.
  // Once the cashier gives up, it stands above every method, because the customer may have paid
  // already and would otherwise pay again.
  return (
    <>
      {/* The cashier has stopped waiting for it. */}
      {checkout.isSilent && !checkout.isAwaited && <MaybePaid label="The payment provider" />}
      <MethodDetails checkout={checkout} />
    </>
  )
}
