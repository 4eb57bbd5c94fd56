import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { callStripe, noteSession } from '../server/payments/stripe.ts'

/** "complete" once the money of a session has come, not merely once its page was gone through. */
const checkSession: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { sessionId } = call.body
  if (typeof sessionId !== 'string' || !/^\w+$/.test(sessionId)) {
    throw new HttpError('invalid_request', 'The Stripe session is not named.')
  }
  const session = await callStripe(store, `/${sessionId}`)
  if (session.status !== 'complete') return { status: session.status ?? 'open' }
  return { status: (await noteSession(store, session)) ? 'complete' : 'open' }
}

export default checkSession
