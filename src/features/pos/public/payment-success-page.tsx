/*
 * Tells a payer that a payment went through, or that it is approved but not yet taken. The query
 * string of the URL decides which, and PaymentOutcome draws either text.
 */
import { CircleCheck } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { PaymentOutcome } from './payment-outcome'

const ICON = <CircleCheck aria-hidden="true" className="size-14 stroke-[1.5] text-success" />

export default function PaymentSuccessPage() {
  const [parameters] = useSearchParams()
  // The presence of the parameter is enough: "?approved" and "?approved=false" both lead here. The
  // payment is still open at this point, so the text must not call it completed.
  if (parameters.has('approved')) {
    return (
      <PaymentOutcome
        icon={ICON}
        title="Payment Approved"
        notes={[
          ['✓', 'The till takes the payment now'],
          ['💡', 'Wait until the cashier has confirmed it'],
          ['⚠️', 'If the sale is not completed, you are not charged'],
        ]}
      >
        You have approved the payment.
      </PaymentOutcome>
    )
  }
  return (
    <PaymentOutcome
      icon={ICON}
      title="Payment Successful!"
      notes={[
        ['✓', 'Transaction completed'],
        ['✓', 'Receipt will be issued by the merchant'],
        ['✓', 'Email confirmation sent'],
      ]}
    >
      Your payment has been processed successfully.
    </PaymentOutcome>
  )
}
