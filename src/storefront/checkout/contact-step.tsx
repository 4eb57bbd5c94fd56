/*
 * Asks for the shopper's name, email and phone and, for a delivery, the address. The fields start
 * from the contact passed in, and the schema for the chosen method checks them before the parent
 * receives them and moves on. Meanwhile each edit is also written to the kept answers, so that a
 * reload or the way through the login page doesn't lose it. Leaving the step in another way hands
 * the typed contact to the parent as well.
 */
import { useEffect } from 'react'
import { Link } from 'react-router'
import * as z from 'zod'
import { isPhoneNumber } from '@/foundation/text/phone'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { emailAddress, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button, buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import type { CheckoutContact } from '../orders/checkout-types'
import { typedContact } from './checkout-rules'
import { keepAnswers, recallAnswers } from './kept-answers'
import { StepPanel } from './step-panel'
import { useLeave } from './use-leave'

/**
 * Shared by the fields that both methods require. An empty email gets this text too, and a
 * malformed one gets its own.
 */
const REQUIRED = 'Please fill in all required fields.'
/**
 * Address and city may be empty here because their fields aren't shown for a pickup, and an error
 * on a hidden field would block the form with nothing to see.
 */
const forPickup = z.object({
  fullName: requiredText(REQUIRED),
  email: emailAddress('Please enter a valid email address.', REQUIRED),
  phone: requiredText(REQUIRED).refine(isPhoneNumber, 'Please enter a valid phone number.'),
  address: z.string().trim(),
  city: z.string().trim(),
  postalCode: z.string(),
  country: z.string(),
})
/**
 * Replaces only the rules for address and city. The postal code stays optional for a delivery too.
 */
const forDelivery = forPickup.extend({
  address: requiredText('Please enter the address to deliver to.'),
  city: requiredText('Please enter the city.'),
})

interface ContactStepProps {
  /**
   * What the fields start from. For a delivery, the parent fills an empty city from the chosen
   * place.
   */
  contact: CheckoutContact
  /** What the account knows. */
  knownContact: CheckoutContact
  /**
   * Picks the schema and shows the address fields. The two must go together, or a required field
   * would be missing from the page.
   */
  isDelivery: boolean
  userId: string | null
  /**
   * Absent for a guest and until the account's contact has loaded, and the notice about the
   * account is then left out.
   */
  signedInAs?: string
  /** Keeps what was typed, whichever way the step is left. */
  onLeave: (contact: CheckoutContact) => void
  onBack: () => void
  onContinue: (contact: CheckoutContact) => void
}

/**
 * The form holds the values while the step is open. The parent gets them on submit or on leaving,
 * not at each keystroke.
 */
export function ContactStep({
  contact,
  knownContact,
  isDelivery,
  userId,
  signedInAs,
  onLeave,
  onBack,
  onContinue,
}: ContactStepProps) {
  const form = useZodForm({
    schema: isDelivery ? forDelivery : forPickup,
    values: contact,
    onSubmit: onContinue,
  })
  useLeave(form, onLeave)
  // Watches all the fields, so each keystroke renders this component again, which in turn runs the
  // effect below with the newest values.
  const typed = form.watch()
  // Values that were only filled in are not kept as answers. Once a contact has been kept, every
  // later state is written as well: after a return to this step the form counts as unedited, yet a
  // change back to its starting values must still replace what was kept.
  const isEdited = form.formState.isDirty || recallAnswers(userId).contact !== undefined
  // Has no dependency list, so it runs after every render. It writes to the browser session and
  // sets no state, so it can't cause a loop.
  useEffect(() => {
    // The known contact is passed along so that the answers are worked out against what the
    // account already supplies.
    if (isEdited) keepAnswers(userId, { contact: typedContact(typed, knownContact) })
  })
  // Spread into every field below, so that all of them share the form and the limit of 200
  // characters.
  const field = { form, maxLength: 200 }
  return (
    <Form form={form}>
      <StepPanel
        number={2}
        title="Contact Information"
        onBack={onBack}
        forward={
          <Button type="submit" variant="primary" size="lg">
            Continue to Payment
          </Button>
        }
      >
        {!userId && (
          <div className="rounded-xl bg-canvas p-4 text-ink-soft text-sm">
            <h3 className="font-semibold text-base text-ink">Continue as Guest or Sign In</h3>
            <p className="mb-3">Sign in to save your order to your account and track your purchases.</p>
            <Link
              to={`/login?redirect=${encodeURIComponent('/checkout')}`}
              className={`${buttonStyles()} mr-3`}
            >
              Sign In
            </Link>
            or continue as guest
          </div>
        )}
        {signedInAs && (
          <Notice tone="success" title={`Signed in as ${signedInAs}`}>
            Your order will be saved to your account
          </Notice>
        )}
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField
            {...field}
            name="fullName"
            label="Full Name"
            placeholder="Amina Otieno"
            autoComplete="name"
            className="sm:col-span-2"
          />
          <TextField
            {...field}
            name="email"
            label="Email"
            type="email"
            placeholder="amina@example.com"
            autoComplete="email"
          />
          <TextField
            {...field}
            name="phone"
            label="Phone"
            type="tel"
            placeholder="0712 345 678"
            autoComplete="tel"
          />
          {isDelivery && (
            <>
              <TextField
                {...field}
                name="address"
                label="Delivery Address"
                placeholder="Street address, building, apartment"
                autoComplete="street-address"
                className="sm:col-span-2"
              />
              <TextField
                {...field}
                name="city"
                label="City"
                placeholder="Nairobi"
                autoComplete="address-level2"
              />
              <TextField
                {...field}
                name="postalCode"
                label="Postal Code"
                placeholder="00100"
                autoComplete="postal-code"
              />
            </>
          )}
        </div>
      </StepPanel>
    </Form>
  )
}
