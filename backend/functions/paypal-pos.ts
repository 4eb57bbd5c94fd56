/*
 * Creates, checks or captures a PayPal order for a till, depending on `action`. All three need the
 * right to create sales, and the work is left to the shared payment modules.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { openPage } from '../server/payments/open-page.ts'
import { captureOrder, connectPaypal } from '../server/payments/paypal.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** For tills that were opened before an update; the others call `till-payment`. */
const paypalPos: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, orderId } = call.body
  // Handled before the check of `orderId`, since no order exists yet.
  if (action === 'create') {
    const { id, url, currency } = await openPage(store, 'paypal', call.body)
    return { id, approveUrl: url, currency }
  }
  // The id becomes part of a request path, so slashes, dots and the like are refused.
  if (typeof orderId !== 'string' || !/^[\w-]+$/.test(orderId)) {
    throw new HttpError('invalid_request', 'The PayPal order is not named.')
  }
  if (action === 'status') return { status: (await (await connectPaypal(store))(`/${orderId}`)).status }
  if (action === 'capture') return captureOrder(store, orderId)
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default paypalPos
