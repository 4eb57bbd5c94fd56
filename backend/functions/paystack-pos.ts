import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { chargeOf, recordPayment, recordPaymentRequest } from '../server/payments/money.ts'
import type {
  InitializeRequest,
  InitializeResponse,
  VerifiedTransaction,
} from '../server/payments/paystack.ts'
import { type PayingStore, payingStoreOfCaller } from '../server/payments/store.ts'

interface Answer<Data> {
  data: Data
}

async function ask<Data>(store: PayingStore, path: string, json?: object): Promise<Data> {
  const bearer = await store.credential('paystack_secret_key')
  const answer = await store.ask<Answer<Data>>('paystack', path, { bearer, json })
  return answer.data
}

/** Takes payments at the till through the store's own Paystack account. */
const paystackPos: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, amount, email, reference } = call.body
  if (typeof reference !== 'string' || !reference) {
    throw new HttpError('invalid_request', 'The payment needs a reference.')
  }
  if (action === 'initialize') {
    const charge = await chargeOf(store, amount)
    const started = await ask<InitializeResponse['data']>(store, '/transaction/initialize', {
      email,
      reference,
      amount: Math.round(charge.charged * 100),
      currency: charge.currency,
      metadata: { store_id: store.id },
    } satisfies Partial<Record<keyof InitializeRequest, unknown>>)
    await recordPaymentRequest(store, 'paystack', reference, charge)
    return { authorizationUrl: started.authorization_url, reference, currency: charge.currency }
  }
  if (action === 'verify') {
    const payment = await ask<VerifiedTransaction>(
      store,
      `/transaction/verify/${encodeURIComponent(reference)}`,
    )
    if (payment.status !== 'success') return { status: payment.status, channel: payment.channel ?? null }
    const isEnough = await recordPayment(store, 'paystack', reference, {
      paid: payment.amount / 100,
      currency: payment.currency,
    })
    return { status: isEnough ? 'success' : 'failed', channel: payment.channel ?? null }
  }
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default paystackPos
