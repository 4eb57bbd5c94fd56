import type { EdgeFunction } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** The one credential that is read back: Paystack's window in the merchant's page needs it. */
const publicKey: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'manage_settings', 'manage_payment_providers')
  return {
    publicKey: await store.credential('paystack_public_key'),
    environment: store.isLive('paystack') ? 'live' : 'test',
  }
}

export default publicKey
