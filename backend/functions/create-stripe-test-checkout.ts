import type { EdgeFunction } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { openSession } from '../server/payments/stripe.ts'

/** Stripe refuses less than about half a dollar, which no one number is in every currency. */
const SMALLEST_CHARGE = { amount: 1, charged: 1, currency: 'USD' }

/** A page of Stripe's that shows the merchant whether the stored keys work; no sale comes of it. */
const testCheckout: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'manage_settings', 'manage_payment_providers')
  const { successUrl, cancelUrl } = call.body
  return { url: (await openSession(store, SMALLEST_CHARGE, { successUrl, cancelUrl })).url }
}

export default testCheckout
