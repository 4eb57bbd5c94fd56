import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { checkSession, expireSession } from '../server/payments/stripe.ts'

/**
 * Asks for the status of a session, or with `expire` closes its page first, unless the customer has paid there. For tills
 * that were opened before an update; the others call `till-payment`.
 */
const stripeSession: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { sessionId, expire } = call.body
  if (typeof sessionId !== 'string' || !/^\w+$/.test(sessionId)) {
    throw new HttpError('invalid_request', 'The Stripe session is not named.')
  }
  if (expire === true) await expireSession(store, sessionId)
  return { status: await checkSession(store, sessionId) }
}

export default stripeSession
