/*
 * Checks the payment of an ad booking when Stripe reports an event about it. The signature is
 * verified before the body is used, and events that match no booking are still acknowledged.
 */
import type Stripe from 'stripe'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { requireStripeSignature } from '../server/payments/stripe.ts'
import { checkPayment } from '../server/placements/ad-payments.ts'

/** Where Stripe reports payments for ads. The event only prompts a check: the payment itself is asked for. */
const adsWebhook: EdgeFunction = async (call) => {
  const { backend } = call
  const secret = backend.settings.adsWebhookSecret
  if (!secret) throw new HttpError('not_configured', 'ADS_STRIPE_WEBHOOK_SECRET is not set.', 409)
  requireStripeSignature(call, secret)
  const { data } = call.body as { data?: { object?: Partial<Stripe.PaymentIntent> } }
  // The object may be a payment or a card setup, so its id is looked for in both columns.
  const [booking] = await backend.database.query<{ id: string }>(
    'select id from ad_bookings where $1 in (payment_intent_id, card_setup_id)',
    [String(data?.object?.id)],
  )
  if (booking) await checkPayment(backend, booking.id)
  return { received: true }
}

export default adsWebhook
