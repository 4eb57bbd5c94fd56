import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { isSame, signatureOf } from '../server/payments/signature.ts'
import { findPayingStore } from '../server/payments/store.ts'
import { noteSession, type StripeSession } from '../server/payments/stripe.ts'

const TOLERATED_SECONDS = 300

/** Where Stripe reports to all stores; the event names the store whose secret signed it. */
const stripeWebhook: EdgeFunction = async (call) => {
  const { type, data } = call.body as { type?: string; data?: { object?: Partial<StripeSession> } }
  const session = data?.object
  const store = await findPayingStore(call.backend, session?.metadata?.store_id)
  // The account's other business is reported here too; Stripe disables an endpoint that keeps refusing it.
  if (!store) return { received: true }
  const secret = await store.credential('stripe_webhook_secret')
  const parts = (call.request.headers.get('stripe-signature') ?? '').split(',').map((part) => part.split('='))
  const sentAt = parts.find(([name]) => name === 't')?.[1] ?? ''
  const expected = signatureOf(`${sentAt}.${call.text}`, secret)
  const isGenuine =
    Math.abs(Date.now() / 1000 - Number(sentAt)) < TOLERATED_SECONDS &&
    parts.some(([name, value]) => name === 'v1' && isSame(value, expected))
  if (!isGenuine) throw new HttpError('bad_signature', 'The signature of this event is wrong.', 401)
  if (type === 'checkout.session.completed' || type === 'checkout.session.async_payment_succeeded') {
    await noteSession(store, session as StripeSession)
  }
  return { received: true }
}

export default stripeWebhook
