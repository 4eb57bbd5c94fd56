import type { EdgeFunction } from '../server/edge-function.ts'
import { recordReport } from '../server/payments/money.ts'
import { findPayingStore } from '../server/payments/store.ts'
import { moneyOf, requireStripeSignature, type StripeSession } from '../server/payments/stripe.ts'

/** Where Stripe reports to all stores; the event names the store whose secret signed it. */
const stripeWebhook: EdgeFunction = async (call) => {
  const { type, data } = call.body as { type?: string; data?: { object?: Partial<StripeSession> } }
  const session = data?.object
  const store = await findPayingStore(call.backend, session?.metadata?.store_id)
  // The account's other business is reported here too; Stripe disables an endpoint that keeps refusing it.
  if (!store) return { received: true }
  requireStripeSignature(call, await store.credential('stripe_webhook_secret'))
  if (type === 'checkout.session.completed' || type === 'checkout.session.async_payment_succeeded') {
    const { id, metadata } = session as StripeSession
    const money = moneyOf(session as StripeSession)
    if (money) await recordReport(store, 'stripe', id, metadata?.reference, money)
  }
  return { received: true }
}

export default stripeWebhook
