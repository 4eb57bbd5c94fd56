import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { chargeOf, recordPaymentRequest } from '../server/payments/money.ts'
import {
  askPaystack,
  type InitializeRequest,
  type InitializeResponse,
  verifyPaystack,
} from '../server/payments/paystack.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** Takes payments at the till through the store's own Paystack account. */
const paystackPos: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, amount, email, reference, checkoutKey } = call.body
  if (typeof reference !== 'string' || !reference) {
    throw new HttpError('invalid_request', 'The payment needs a reference.')
  }
  if (action === 'initialize') {
    const charge = await chargeOf(store, amount)
    const started = await askPaystack<InitializeResponse['data']>(store, '/transaction/initialize', {
      email,
      reference,
      amount: Math.round(charge.charged * 100),
      currency: charge.currency,
      metadata: { store_id: store.id },
    } satisfies Partial<Record<keyof InitializeRequest, unknown>>)
    await recordPaymentRequest(store, { provider: 'paystack', reference, ...charge, checkoutKey })
    return { authorizationUrl: started.authorization_url, reference, currency: charge.currency }
  }
  if (action === 'verify') return verifyPaystack(store, reference)
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default paystackPos
