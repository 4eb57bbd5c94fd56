import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { methodOf } from '@/services/checkout/tenders'
import type { TillPayment } from '@/services/checkout/till-payments'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import type { Checkout } from './use-checkout'

function usePaymentText() {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  return ({ amount, reference, sender, received_at, provider }: TillPayment) => ({
    sum: [formatPrice(amount), sender].filter(Boolean).join(' · '),
    source: [
      received_at && formatStoreDateTime(received_at, timeZone),
      paymentMethodLabel(methodOf(provider)),
      reference,
    ]
      .filter(Boolean)
      .join(' · '),
  })
}

/** The money that has come for this sale, and what the cashier is to do with it. */
export function ReceivedPayments({ checkout }: { checkout: Checkout }) {
  const { formatPrice, currency } = useCurrency()
  const textOf = usePaymentText()
  const { received, isReceived, isPrinting } = checkout
  // M-Pesa takes whole shillings: who owes cents pays up to one more, and nobody can send that back.
  const isRounded = currency.code === 'KES' && checkout.missing < 0 && checkout.missing > -1
  const missing = isRounded ? 0 : checkout.missing
  if (received.length === 0) return null
  const next =
    missing > 0
      ? `${formatPrice(missing)} is missing. Ask the customer to pay the rest, not in cash. If they have only cash, press “Don’t use” and record the whole sale as cash. A manager then presses “Find its sale” beside this payment under Unclaimed Payments, or gives it back if the whole sum was paid in cash.`
      : missing < 0
        ? `The customer paid ${formatPrice(-missing)} too much. Complete the sale, and give that back the way it came, not in cash.`
        : 'Click "Complete" to finish the sale.'
  return (
    <Notice tone={isReceived && missing === 0 ? 'success' : 'warning'} title="Payment received">
      <ul className="my-1 flex flex-col gap-1">
        {received.map((payment) => {
          const { sum, source } = textOf(payment)
          return (
            <li key={payment.id} className="flex items-center justify-between gap-2">
              <span className="min-w-0">
                <span className="block font-medium text-ink tabular-nums">{sum}</span>
                <span className="wrap-anywhere block">{source}</span>
              </span>
              <Button
                size="sm"
                disabled={isPrinting || checkout.isPicking}
                onClick={() => checkout.release(payment)}
              >
                Don't use
              </Button>
            </li>
          )
        })}
      </ul>
      {/* Whoever pays the same amount before their own till asks for it ends this wait. */}
      {received.some(({ provider }) => provider === 'mpesa_c2b') && (
        <p>
          Compare sender and code with the customer's phone. If somebody else has paid this, press “Don’t
          use”.
        </p>
      )}
      <p>{next}</p>
    </Notice>
  )
}

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Whoever pays in cash picks no payment, but theirs mustn't go unnoticed if it came after the till had given up. Payments of
 * other amounts are other customers', and would be in the way at every sale of the day.
 */
export function LatePayments({ checkout }: { checkout: Checkout }) {
  const { currency } = useCurrency()
  const textOf = usePaymentText()
  const { askedByTill } = checkout
  const shillings = currency.code === 'KES' && askedByTill ? Math.ceil(askedByTill) : askedByTill
  const latePayments = checkout.offered.filter(
    ({ provider, amount, received_at }) =>
      // Customers also pay to the store's own number for other things: only what this one was asked for counts.
      (provider === 'mpesa_c2b' ? amount === askedByTill || amount === shillings : amount === checkout.due) &&
      Date.parse(received_at ?? '') > serverNow() - DAY_MS,
  )
  if (latePayments.length === 0) return null
  return (
    <Notice tone="warning" title="Paid without a sale">
      <ul className="my-1">
        {latePayments.slice(0, 3).map((payment) => {
          const { sum, source } = textOf(payment)
          return <li key={payment.id} className="break-words tabular-nums">{`${sum} · ${source}`}</li>
        })}
      </ul>
      If this customer has paid it, choose that payment method and pick it. Otherwise it waits under Unclaimed
      payments in the transaction history.
    </Notice>
  )
}

/** Payments that no sale has used: the customer may have paid before the till asked, or after it gave up. */
export function OfferedPayments({ checkout }: { checkout: Checkout }) {
  const textOf = usePaymentText()
  const { offered } = checkout
  if (offered.length === 0) return null
  return (
    <section className="flex flex-col gap-1.5">
      <p className="text-ink-soft">
        Already paid? Compare sender and time with the customer's phone, and pick the payment:
      </p>
      <ul className="flex max-h-64 flex-col gap-1.5 overflow-y-auto">
        {offered.map((payment) => {
          const { sum, source } = textOf(payment)
          return (
            <li key={payment.id}>
              <Button
                size="lg"
                className="h-auto w-full flex-col items-start gap-0 py-1.5 text-sm tabular-nums"
                disabled={checkout.isPicking || checkout.due === null}
                onClick={() => checkout.pickPayment(payment)}
              >
                <span>{sum}</span>
                <span className="whitespace-normal text-left text-ink-faint">{source}</span>
              </Button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
