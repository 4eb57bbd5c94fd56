import { CircleCheck } from 'lucide-react'
import { PaymentOutcome } from './payment-outcome'

export default function PaymentSuccessPage() {
  return (
    <PaymentOutcome
      icon={<CircleCheck aria-hidden="true" className="size-14 stroke-[1.5] text-success" />}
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
