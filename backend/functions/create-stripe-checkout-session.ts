import type { EdgeFunction } from '../server/edge-function.ts'
import { chargeOf, recordPaymentRequest } from '../server/payments/money.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { openSession } from '../server/payments/stripe.ts'

/** Opens a page of Stripe's on which a customer of the till pays by card. */
const createSession: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { email, amount, metadata, successUrl, cancelUrl, checkoutKey } = call.body
  const charge = await chargeOf(store, amount, store.setting('stripe_default_currency'))
  const notes = typeof metadata === 'object' && metadata ? metadata : {}
  const session = await openSession(store, charge, { successUrl, cancelUrl }, email, notes)
  await recordPaymentRequest(store, { provider: 'stripe', reference: session.id, ...charge, checkoutKey })
  return { url: session.url, sessionId: session.id, reference: session.id }
}

export default createSession
