/*
 * Lets a customer pay on their own phone, in two steps. First it asks for a receipt email where
 * the payment method wants one; once the checkout has a link, it shows that as a code with the
 * amount and a wait that can be cancelled. All state lives in the checkout object, which the panel
 * reads and calls back into. The warning about a silent provider is also shown by TenderDetails,
 * after the cashier has stopped waiting.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { describePaymentMethod } from '@/services/payments/payment-methods'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { QrCode } from '@/ui/qr-code'
import type { Checkout } from './use-checkout'
import { Waiting } from './waiting'

function emailHint({ customer }: Checkout): string {
  if (!customer) {
    return 'Prefilled with store email. Edit if the customer provides theirs.'
  }
  // An empty email counts as none, so the cashier is told to ask for one.
  return customer.email ? "Customer's email. You can edit if needed." : 'Required for payment receipt'
}

export function MaybePaid({ label }: { label: string }) {
  return (
    <Notice tone="warning" title={`${label} doesn't say whether the customer has paid.`}>
      Ask to see their receipt before you take the money another way.
    </Notice>
  )
}

/** A payment that the customer makes on their own phone, by a link that the till shows as a code. */
export function QrPaymentPanel({ checkout, label }: { checkout: Checkout; label: string }) {
  const { formatPrice } = useCurrency()
  const { selectedPayment, missing, qrUrl, qrWaiting, isSilent, customerEmail } = checkout
  // Undefined for a method without a payment page, which hides the email field. Any other truthy
  // value shows it, and 'required' also changes its label.
  const receiptEmail = describePaymentMethod(selectedPayment)?.page?.receiptEmail

  // The link alone decides the step. Between the request and its arrival the form below stays,
  // with the email locked by qrWaiting, so the address can't change under a request already sent.
  if (qrUrl) {
    return (
      <div className="flex flex-col items-center gap-1">
        <p className="font-medium text-ink">{`Customer: scan to pay with ${label}`}</p>
        <QrCode text={qrUrl} label={`${label} payment QR code`} size={220} />
        <p className="font-semibold text-ink text-lg tabular-nums">{formatPrice(missing)}</p>
        {isSilent && <MaybePaid label={label} />}
        <Waiting
          text="Waiting for the customer to pay…"
          stop="Cancel payment"
          onStop={checkout.cancelQrPayment}
        />
      </div>
    )
  }
  return (
    <div className="flex flex-col gap-3">
      <p className="text-ink-soft">
        <span className="block font-medium text-ink">{label}</span>
        {`Generates a QR code the customer scans to pay on their own phone. The sale completes automatically once ${label} confirms.`}
      </p>
      {receiptEmail && (
        <Field
          label={receiptEmail === 'required' ? 'Customer Email (Required)' : 'Customer Email'}
          hint={emailHint(checkout)}
        >
          <Input
            type="email"
            placeholder="customer@example.com"
            // One thing more may be scanned here too.
            data-scanner-input="true"
            disabled={qrWaiting}
            value={customerEmail}
            onValueChange={checkout.setCustomerEmail}
          />
        </Field>
      )}
    </div>
  )
}
