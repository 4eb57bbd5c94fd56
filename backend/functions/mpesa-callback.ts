/*
 * Takes M-Pesa's report on a push, matches it to a recorded payment and stores the outcome. The
 * token in the address is checked before anything is read from the body. A matched report then
 * goes through `recordAnswer`, `recordPayment` if it was paid, and last the transaction log, which
 * also serves to recognise repeated reports.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { recordAnswer, recordPayment } from '../server/payments/money.ts'
import { callbackToken, reportedOnce, storeCallbackToken } from '../server/payments/mpesa.ts'
import { isSame } from '../server/payments/signature.ts'
import { payingStore } from '../server/payments/store.ts'

interface Result {
  CheckoutRequestID?: string
  ResultCode?: number | string
  ResultDesc?: string
  CallbackMetadata?: { Item?: { Name: string; Value?: string | number }[] }
}

const RECEIVED = { ResultCode: 0, ResultDesc: 'Accepted' }

/** Where M-Pesa reports what became of a push. The till reads it from the log. */
const mpesaCallback: EdgeFunction = async (call) => {
  const query = new URL(call.request.url).searchParams
  const storeId = query.get('store_id') ?? ''
  const named = query.get('payment') ?? ''
  const token = query.get('token')
  // The token is made either for this one payment or for the whole store. Which of them matched
  // decides below how the payment is looked up.
  const isBound = isSame(token, callbackToken(call.backend, storeId, named))
  if (!isBound && !isSame(token, storeCallbackToken(call.backend, storeId))) {
    throw new HttpError('forbidden', 'This is no address of a payment.', 403)
  }
  const store = await payingStore(call.backend, storeId)
  // A body without a result becomes an empty object, which has no reference and so ends at the
  // plain acknowledgement.
  const { stkCallback: result = {} } = (call.body.Body ?? {}) as { stkCallback?: Result }
  const { database } = call.backend
  const reference = result.CheckoutRequestID
  // The code may arrive as a number or as text, so 0 and '0' both mean paid.
  const isPaid = Number(result.ResultCode) === 0
  // M-Pesa may report a payment before it has answered the request for it, or without ever answering. It may also report one
  // that it had called a failure. A token of the whole store counts for requests that were made before tokens were for one.
  const [payment] = await database.query<{ id: string }>(
    `select id from app.payments where id = coalesce(
         app.payment_named($1, 'mpesa_api', $3), case when not $5 then app.payment_named($1, 'mpesa_api', $2) end)
       and (asked_as is not null) = $5 and reference in (coalesce(asked_as, id::text), $2)
       and created_at > app.now() - interval '1 day'
       and not exists (select from payment_transaction_logs where store_id = $1 and response_payload ->> 'CheckoutRequestID' = $2
         and (status = 'success' or not $4))`,
    [store.id, reference ?? '', named, isPaid, isBound],
  )
  // Reports that match nothing, come more than a day late or are already logged are acknowledged
  // without effect. After a logged failure a success still gets through, but after a logged
  // success neither result does.
  if (!payment || !reference) return RECEIVED

  const itemValue = (name: string) => result.CallbackMetadata?.Item?.find((item) => item.Name === name)?.Value
  const receipt = itemValue('MpesaReceiptNumber')
  const amount = itemValue('Amount')
  await recordAnswer(store, payment.id, {
    reference,
    refusal: isPaid ? null : (result.ResultDesc ?? 'The customer declined or the request timed out.'),
  })
  if (isPaid) {
    // A missing amount stays undefined; `Number` would turn it into NaN.
    await recordPayment(store, 'mpesa_api', payment.id, {
      paid: amount === undefined ? undefined : Number(amount),
      receipt: receipt === undefined ? null : String(receipt),
    })
  }
  // Written last: if a step above throws, no row exists, so the log doesn't shut out a repeated
  // report.
  await database.query(
    `insert into payment_transaction_logs (store_id, status, error_message, response_payload)
     values ($1, $2, $3, jsonb_build_object('CheckoutRequestID', $4::text, 'mpesaReceiptNumber', $5::text))`,
    [
      store.id,
      isPaid ? 'success' : 'failed',
      isPaid ? null : (result.ResultDesc ?? null),
      reference,
      receipt ?? null,
    ],
  )
  return RECEIVED
}

export default reportedOnce(mpesaCallback)
