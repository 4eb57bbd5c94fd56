import type { EdgeFunction } from '../server/edge-function.ts'
import { storeOfCaller } from '../server/payments/store.ts'
import { openSession } from '../server/payments/stripe.ts'

/** A page of Stripe's that shows the merchant whether the stored keys work; no sale comes of it. */
const testCheckout: EdgeFunction = async (call) => {
  const store = await storeOfCaller(call, 'manage_settings', 'manage_payment_providers')
  const { successUrl, cancelUrl } = call.body
  const charged = {
    amount: 10,
    charged: 10,
    currency: store.setting('stripe_default_currency') ?? store.currency,
  }
  return { url: (await openSession(store, charged, { successUrl, cancelUrl })).url }
}

export default testCheckout
