import {
  describePaymentMethod,
  isLinkMethod,
  type LinkMethod,
} from '../../src/services/payments/payment-methods.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { PAYMENT_ACCOUNTS } from '../server/payments/directory.ts'
import { isRequested } from '../server/payments/money.ts'
import { openPage } from '../server/payments/open-page.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** After a restored backup a till may still wait for what was asked for since. No sale can be paid by it, so none is taken. */
function unknownPayment(method: LinkMethod) {
  const name = describePaymentMethod(method)?.label
  const message = `This payment was lost on our side. If the customer has paid, ${name} has the money: refund it there before they pay again.`
  return { state: 'refused', message }
}

/** Takes payments at the till on the pages of payment providers, through the store's own accounts there. */
const tillPayment: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, method, id, isWanted } = call.body
  if (typeof method !== 'string' || !isLinkMethod(method)) {
    throw new HttpError('invalid_request', 'This payment method is not known.')
  }
  if (action === 'open') return openPage(store, method, call.body)
  // It becomes part of an address.
  if (typeof id !== 'string' || !/^[\w-]+$/.test(id)) {
    throw new HttpError('invalid_request', 'The payment is not named.')
  }
  if (!(await isRequested(store, method, id))) return unknownPayment(method)
  const account = PAYMENT_ACCOUNTS[method]
  if (action === 'check') return account.check(store, id, isWanted === true)
  if (action === 'close') {
    if (!account.close) return { state: 'pending' }
    await account.close(store, id)
    // The customer may have paid there before.
    return account.check(store, id)
  }
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default tillPayment
