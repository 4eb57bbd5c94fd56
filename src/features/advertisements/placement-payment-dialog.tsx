/*
 * Takes the card step for a booking that has already been made: a payment charged now, or a card
 * kept for a bid. Once the dialog's container is in the page, useCardForm loads the Stripe library
 * and mounts its form there, then hands back the pair of objects needed to confirm. The prefix of
 * the client secret decides which confirmation runs and which wording is shown. Closing before
 * success cancels the booking, whereas closing after success just dismisses the dialog.
 */
import type { Stripe, StripeElements, StripePaymentElement } from '@stripe/stripe-js'
import { useEffect, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { loadCardPaymentSdk } from './load-card-payment-sdk'
import { useCancelBooking } from './use-cancel-booking'

const NOT_CONFIGURED = 'Payments are not configured for this marketplace. Please contact support.'
const NOT_LOADED =
  'The card form could not be loaded, and nothing was charged. Please cancel, and book again.'
const NOT_COMPLETED = 'Payment could not be completed. Please try again.'

/**
 * What a booking leaves to be settled. With a null clientSecret the dialog still opens, but it
 * shows a load error instead of a card form, and cancelling is the way out.
 */
export interface PendingPayment {
  bookingId: string
  clientSecret: string | null
  amount: number
  currency: string
  summary: string
}

interface CardForm {
  stripe: Stripe
  elements: StripeElements
}

/** Mounts the processor's form in `area`; `ready` is set once it takes input. */
function useCardForm(area: HTMLElement | null, clientSecret: string | null) {
  // Each setState replaces the whole object, so a problem also removes an earlier ready form and
  // thereby disables the pay button.
  const [state, setState] = useState<{ ready?: CardForm; problem?: string }>({})
  useEffect(() => {
    // On the first render the container does not exist yet. The effect runs again when the
    // dialog's ref callback has stored it.
    if (!area) return
    let isCancelled = false
    let element: StripePaymentElement | undefined
    // Does nothing once the effect has been cleaned up, so a late failure cannot overwrite the
    // state of a newer form.
    const fail = (problem: string) => !isCancelled && setState({ problem })
    loadCardPaymentSdk()
      .then((stripe) => {
        // The library can arrive after the dialog was closed or the secret changed. Going on would
        // mount a form after the cleanup had run, and nothing would destroy it.
        if (isCancelled) return
        if (!stripe) return fail(NOT_CONFIGURED)
        if (!clientSecret) return fail(NOT_LOADED)
        const elements = stripe.elements({ clientSecret, appearance: { theme: 'stripe' } })
        element = elements.create('payment')
        element.on('ready', () => setState({ ready: { stripe, elements } }))
        element.on('loaderror', () => fail(NOT_LOADED))
        element.mount(area)
      })
      .catch(() => fail(NOT_LOADED))
    // If the library is still loading, element is undefined and the flag alone stops the mount;
    // otherwise the mounted form is destroyed.
    return () => {
      isCancelled = true
      element?.destroy()
    }
  }, [area, clientSecret])
  return state
}

/** Of a bid: the card is kept, and charged only if the bid wins. */
const keepsCard = (clientSecret: string | null) => clientSecret?.startsWith('seti_') === true

/**
 * Failure is reported by throwing, which turns Stripe's returned error into a mutation error that
 * the dialog can show. A setup still processing counts as accepted; any other status, or no
 * setupIntent at all, is a refusal.
 */
async function confirmCard({ stripe, elements }: CardForm): Promise<void> {
  const { error, setupIntent } = await stripe.confirmSetup({ elements, redirect: 'if_required' })
  if (error) throw new Error(error.message)
  if (setupIntent?.status !== 'succeeded' && setupIntent?.status !== 'processing') {
    throw new Error('Your card was not accepted. Please try again.')
  }
}

/**
 * Follows the same rules as confirmCard, but charges the card through a payment intent. A payment
 * still processing ends in the success view, which is why its text speaks of the payment clearing
 * later.
 */
async function confirmPayment({ stripe, elements }: CardForm): Promise<void> {
  const { error, paymentIntent } = await stripe.confirmPayment({ elements, redirect: 'if_required' })
  if (error) throw new Error(error.message)
  if (paymentIntent?.status !== 'succeeded' && paymentIntent?.status !== 'processing') {
    throw new Error('Payment was not completed. Please try again.')
  }
}

/** Reports what the processor answers; only the backend marks a booking paid. */
export function PlacementPaymentDialog({
  bookingId,
  clientSecret,
  amount,
  currency,
  summary,
  onClose,
  onPaid,
}: PendingPayment & { onClose: () => void; onPaid: () => void }) {
  // The container is kept in state rather than in a ref, because setting it must cause the render
  // that lets useCardForm start.
  const [area, setArea] = useState<HTMLElement | null>(null)
  const { ready, problem } = useCardForm(area, clientSecret)
  const isBid = keepsCard(clientSecret)
  // The toast is turned off because the message appears inside the dialog, where the card form
  // stays in place for another attempt. Success calls onPaid and not onClose, so the dialog
  // remains open to confirm the result.
  const payment = useAppMutation({
    mutationFn: isBid ? confirmCard : confirmPayment,
    errorToast: false,
    onSuccess: onPaid,
  })
  const cancellation = useCancelBooking()
  const isBusy = payment.isPending || cancellation.isPending
  // Ignored while a payment or cancellation is running, so that a booking is not cancelled in the
  // middle of being paid. The dialog closes even if the cancellation fails; the toasts of
  // useCancelBooking then tell the user how the booking stands.
  const cancel = () => !isBusy && cancellation.mutate(bookingId, { onSettled: onClose })
  const title = isBid ? 'Your card for this bid' : 'Pay for your placement'
  // A form problem takes precedence over a payment error. An error from Stripe without a message
  // becomes an Error with an empty one, which falls through to the general text.
  const error = problem ?? (payment.error && (payment.error.message || NOT_COMPLETED))
  const price = formatAmount(amount, currency)

  // From here on, closing calls onClose directly. Using cancel would try to cancel a booking that
  // has just been paid.
  if (payment.isSuccess) {
    return (
      <Dialog
        title={title}
        onClose={onClose}
        footer={
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        }
      >
        {isBid ? (
          <Notice tone="success" title="Bid placed">
            Your card is charged only if the bid wins, when the window starts. You can follow it under
            Performance.
          </Notice>
        ) : (
          <Notice tone="success" title="Payment received">
            Your booking stands as soon as the payment clears — usually within a minute. You can follow it
            under Performance.
          </Notice>
        )}
      </Dialog>
    )
  }
  // Until payment succeeds, closing the dialog in whatever way means cancelling the booking, so
  // the close button is hidden while either request runs. The card container is hidden on a load
  // problem but stays visible on a payment error.
  return (
    <Dialog
      title={title}
      onClose={cancel}
      className={isBusy ? '[&_[aria-label=Close]]:invisible' : undefined}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          <Button disabled={payment.isPending} busy={cancellation.isPending} onClick={cancel}>
            Cancel
          </Button>
          <Button
            variant="primary"
            busy={payment.isPending}
            disabled={!ready || cancellation.isPending}
            onClick={() => ready && payment.mutate(ready)}
          >
            {payment.isPending ? 'Processing…' : isBid ? 'Place bid' : `Pay ${price}`}
          </Button>
        </>
      }
    >
      <div className="flex items-center justify-between gap-4 rounded-lg bg-canvas p-3 text-sm">
        <div>
          <p className="font-medium text-ink">{summary}</p>
          <p className="text-ink-soft">
            {isBid
              ? 'At most this is charged, and only if your bid wins.'
              : 'Charged to your card now. The built-in storefront won’t show the ad.'}
          </p>
        </div>
        <p className="font-semibold text-ink text-lg tabular-nums">{price}</p>
      </div>
      {error && <Notice tone="danger">{error}</Notice>}
      <div ref={setArea} hidden={Boolean(problem)} className="min-h-11" />
      {!ready && !error && (
        <div role="status" aria-label="Loading the card form" className="flex justify-center">
          <Spinner />
        </div>
      )}
    </Dialog>
  )
}
