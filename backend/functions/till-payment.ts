import { isLinkMethod } from '../../src/services/payments/payment-methods.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { PAYMENT_ACCOUNTS } from '../server/payments/directory.ts'
import { openPage } from '../server/payments/open-page.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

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
