import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { chargeOf, recordPaymentRequest } from '../server/payments/money.ts'
import { sendPush } from '../server/payments/mpesa.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { isUuid } from '../server/uuid.ts'

/** Asks a customer for a payment on their phone; what comes of it is reported to mpesa-callback. */
const stkPush: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { phoneNumber, amount, accountReference, transactionDesc } = call.body
  const phone = String(phoneNumber ?? '').replace(/\D/g, '')
  if (!/^254\d{9}$/.test(phone)) {
    return { success: false, message: 'This is no Kenyan mobile number. Enter it as 0712345678.' }
  }
  const shortcode = store.setting('mpesa_business_number')
  if (!shortcode) {
    throw new HttpError(
      'provider_not_configured',
      'M-Pesa is not set up for this store: its business shortcode is missing. Add it under Settings → Payments.',
    )
  }
  const requestKey = isUuid(call.body.requestKey) ? call.body.requestKey : null
  const [sent] = await call.backend.database.query<{ reference: string }>(
    'select reference from app.payments where store_id = $1 and request_key = $2',
    [store.id, requestKey],
  )
  // The response was lost: a second prompt could be paid as well.
  if (sent) return { success: true, message: '', checkoutRequestID: sent.reference }
  const charge = await chargeOf(store, amount, 'KES')
  // M-Pesa moves whole shillings.
  const charged = Math.ceil(charge.charged)
  const answer = await sendPush(store, shortcode, {
    phoneNumber: phone,
    amount: charged,
    accountReference: String(accountReference ?? store.name),
    description: String(transactionDesc ?? 'Payment'),
  })
  if (answer.ResponseCode !== '0') {
    return { success: false, message: answer.ResponseDescription ?? 'M-Pesa refused the request.' }
  }
  await recordPaymentRequest(store, 'mpesa_api', answer.CheckoutRequestID, { ...charge, charged }, requestKey)
  return { success: true, message: answer.CustomerMessage ?? '', checkoutRequestID: answer.CheckoutRequestID }
}

export default stkPush
