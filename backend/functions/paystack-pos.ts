/*
 * Opens a payment page for a till and later checks the payment made on it. `initialize` returns
 * the page's address with a reference, and `verify` expects that reference back. Both work only on
 * the store that `payingStoreOfCaller` finds for the caller.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { openPage } from '../server/payments/open-page.ts'
import { verifyPaystack } from '../server/payments/paystack.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** For tills that were opened before an update; the others call `till-payment`. */
const paystackPos: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, reference } = call.body
  if (action === 'initialize') {
    const { id, url, currency } = await openPage(store, 'paystack', call.body)
    return { authorizationUrl: url, reference: id, currency }
  }
  // Checked before the action, so an unknown action without a reference fails as
  // `invalid_request`.
  if (typeof reference !== 'string' || !reference) {
    throw new HttpError('invalid_request', 'The payment needs a reference.')
  }
  if (action === 'verify') return verifyPaystack(store, reference)
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default paystackPos
