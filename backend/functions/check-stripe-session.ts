import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { callStripe, recordSession } from '../server/payments/stripe.ts'

/** "complete" once a session is paid, not merely once the customer has finished its page. */
const checkSession: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { sessionId } = call.body
  if (typeof sessionId !== 'string' || !/^\w+$/.test(sessionId)) {
    throw new HttpError('invalid_request', 'The Stripe session is not named.')
  }
  const session = await callStripe(store, `/${sessionId}`)
  if (session.status !== 'complete') return { status: session.status ?? 'open' }
  return { status: (await recordSession(store, session)) ? 'complete' : 'open' }
}

export default checkSession
