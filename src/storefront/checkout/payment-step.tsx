/*
 * Lets the shopper choose between M-Pesa and card and, for M-Pesa, type a phone number. The choice
 * passed in fills the form, and a valid submit hands the values to onContinue. When the step
 * unmounts, useLeave gives onLeave whatever the form holds, unchecked, so a half-typed number is
 * kept too.
 */
import { CreditCard, Smartphone } from 'lucide-react'
import * as z from 'zod'
import { isPhoneNumber } from '@/foundation/text/phone'
import { RadioField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { PAYMENT_LABELS } from './checkout-rules'
import { StepPanel } from './step-panel'
import { useLeave } from './use-leave'

/**
 * The phone counts for M-Pesa alone: a card choice passes with an empty mpesaPhone, whose field
 * isn't drawn then. Trimming comes before the check, so isPhoneNumber sees no outer spaces, and
 * path puts the message at the phone field.
 */
const schema = z
  .object({ method: z.enum(['mpesa', 'card']), mpesaPhone: z.string().trim() })
  .refine(({ method, mpesaPhone }) => method === 'card' || isPhoneNumber(mpesaPhone), {
    path: ['mpesaPhone'],
    message: 'Please enter your M-Pesa phone number.',
  })

export type PaymentChoice = z.output<typeof schema>

const METHODS = [
  { value: 'mpesa', label: PAYMENT_LABELS.mpesa, icon: <Smartphone /> },
  { value: 'card', label: PAYMENT_LABELS.card, icon: <CreditCard />, hint: 'VISA' },
] as const

interface PaymentStepProps {
  choice: PaymentChoice
  /** Keeps what was typed, whichever way the step is left. */
  onLeave: (choice: PaymentChoice) => void
  onBack: () => void
  onContinue: (choice: PaymentChoice) => void
}

export function PaymentStep({ choice, onLeave, onBack, onContinue }: PaymentStepProps) {
  const form = useZodForm({ schema, defaultValues: choice, onSubmit: onContinue })
  // This also runs when Continue removes the step, so onLeave must bear getting a choice that
  // onContinue has already had.
  useLeave(form, onLeave)
  return (
    <Form form={form}>
      <StepPanel
        number={3}
        title="Payment Method"
        onBack={onBack}
        forward={
          <Button type="submit" variant="primary" size="lg">
            Review Order
          </Button>
        }
      >
        <RadioField form={form} name="method" label="Pay with" look="cards" options={METHODS} />
        {form.watch('method') === 'mpesa' && (
          <TextField
            form={form}
            name="mpesaPhone"
            label="M-Pesa Phone Number"
            type="tel"
            autoComplete="tel"
            placeholder="0712 345 678"
            hint="You will receive a prompt on your phone to complete payment."
          />
        )}
      </StepPanel>
    </Form>
  )
}
