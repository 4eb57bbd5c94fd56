/*
 * Answers M-Pesa's two kinds of call about payments to a store's own number. The sender, the
 * store, the number and the amount are checked for both. A validation call is then only answered,
 * while any other call is taken as a confirmation and recorded through `app.confirm_c2b_payment`.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { reportedOnce } from '../server/payments/mpesa.ts'
import { payingStore } from '../server/payments/store.ts'

const ACCEPTED = { ResultCode: '0', ResultDesc: 'Accepted' }

/** Where M-Pesa asks about and reports payments that customers make to a store's till or paybill number. */
const c2bCallback: EdgeFunction = async (call) => {
  // These callbacks have neither a signature nor a secret, so only M-Pesa's own addresses are accepted.
  if (!call.backend.settings.mpesaSenders.includes(call.sender)) {
    throw new HttpError('forbidden', 'Only M-Pesa reports payments here.', 403)
  }
  const query = new URL(call.request.url).searchParams
  const store = await payingStore(call.backend, query.get('store_id'))
  const { TransID, TransAmount, MSISDN, BusinessShortCode } = call.body
  const amount = Number(TransAmount)
  // The comparison is written as `!(amount > 0)` so that it also refuses NaN, which a missing or
  // unreadable amount becomes.
  if (String(BusinessShortCode) !== store.setting('mpesa_business_number') || !(amount > 0)) {
    throw new HttpError('invalid_request', 'This payment is not one to this store.')
  }
  const { database } = call.backend
  if (query.get('type') === 'validation') {
    const [expectedPayment] = await database.query('select from app.awaited_from_mpesa($1, $2, null)', [
      store.id,
      amount,
    ])
    // An unexpected payment is rejected only if the store has turned validation on; otherwise
    // every payment passes.
    return expectedPayment || store.setting('mpesa_c2b_validation_enabled') !== 'true'
      ? ACCEPTED
      : { ResultCode: 'C2B00013', ResultDesc: 'Rejected' }
  }
  // Checked after validation, because only a confirmation needs the number to be recorded.
  if (typeof TransID !== 'string' || !TransID) {
    throw new HttpError('invalid_request', 'The payment has no transaction number.')
  }
  await database.query('select app.confirm_c2b_payment($1, $2, $3, $4)', [
    store.id,
    amount,
    TransID,
    MSISDN ? String(MSISDN) : null,
  ])
  return ACCEPTED
}

export default reportedOnce(c2bCallback)
