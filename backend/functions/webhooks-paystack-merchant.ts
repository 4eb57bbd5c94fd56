import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { recordReport } from '../server/payments/money.ts'
import { isSame, signatureOf } from '../server/payments/signature.ts'
import { findPayingStore } from '../server/payments/store.ts'

interface PaystackEvent {
  event?: string
  data?: {
    reference?: string
    amount?: number
    currency?: string
    channel?: string
    metadata?: { store_id?: string } | null
  }
}

/** Where Paystack reports to all stores; the event names the store whose secret key signed it. */
const paystackWebhook: EdgeFunction = async (call) => {
  const { event, data } = call.body as PaystackEvent
  const store = await findPayingStore(call.backend, data?.metadata?.store_id)
  // The account's other business is reported here too, and would be sent again until it is acknowledged.
  if (!store) return { received: true }
  const expectedSignature = signatureOf(call.text, await store.credential('paystack_secret_key'), 'sha512')
  if (!isSame(call.request.headers.get('x-paystack-signature'), expectedSignature)) {
    throw new HttpError('bad_signature', 'The signature of this event is wrong.', 401)
  }
  if (event === 'charge.success' && data?.reference) {
    await recordReport(store, 'paystack', data.reference, data.reference, {
      paid: (data.amount ?? 0) / 100,
      currency: data.currency ?? '',
      channel: data.channel,
    })
  }
  return { received: true }
}

export default paystackWebhook
