/*
 * Tells a payer that the payment was not completed, with fixed texts for PaymentOutcome, which
 * sets the document title and closes the window where the browser allows it.
 */
import { CircleX } from 'lucide-react'
import { PaymentOutcome } from './payment-outcome'

export default function PaymentCancelledPage() {
  return (
    <PaymentOutcome
      icon={<CircleX aria-hidden="true" className="size-14 stroke-[1.5] text-danger" />}
      title="Payment Cancelled"
      notes={[
        ['⚠️', 'No charges were made'],
        ['💡', 'Please try again or use a different payment method'],
        ['📞', 'Contact merchant if you need assistance'],
      ]}
    >
      Your payment was not completed.
    </PaymentOutcome>
  )
}
