/*
 * Sends a payment prompt to a customer's phone and keeps the payment's record in step with it. The
 * request is recorded before M-Pesa is called, so a report that arrives early already finds it.
 * M-Pesa's answer then either replaces the provisional reference or marks the request as refused.
 * Problems that the cashier can act on come back as `success: false` with a message, while
 * unexpected errors are thrown.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { chargeOf, recordAnswer, recordPaymentRequest } from '../server/payments/money.ts'
import { sendPush } from '../server/payments/mpesa.ts'
import { checkEarlierPushes } from '../server/payments/pushes.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { isUuid } from '../server/uuid.ts'

/** Asks a customer for a payment on their phone; what comes of it is reported to mpesa-callback. */
const stkPush: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { phoneNumber, amount, accountReference, transactionDesc } = call.body
  // Drops everything but digits, so '+254 712-345 678' becomes 254712345678.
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
  const charge = await chargeOf(store, amount, 'KES')
  // M-Pesa moves whole shillings.
  const charged = Math.ceil(charge.charged)
  // Runs before this request is recorded, so that it can't be taken for an earlier one.
  await checkEarlierPushes(store, call.body.checkoutKey)
  // A caller that repeats its own `paymentId` can be recognised by `isNew` below; a random id
  // makes each call a new payment.
  const id = isUuid(call.body.paymentId) ? call.body.paymentId : crypto.randomUUID()
  const request = await recordPaymentRequest(
    store,
    {
      id,
      provider: 'mpesa_api',
      // Ours until M-Pesa has answered; its report has to name it.
      reference: id,
      ...charge,
      charged,
      phone,
      checkoutKey: call.body.checkoutKey,
    },
    true,
  )
  const success = { success: true, message: '', checkoutRequestID: request.reference, paymentId: request.id }
  // The customer has this prompt already: a second one could be paid as well.
  if (!request.isNew) return success

  const refuse = async (refusal: string) => {
    await recordAnswer(store, request.id, { refusal })
    return { success: false, message: refusal }
  }
  try {
    const answer = await sendPush(store, shortcode, {
      paymentId: request.id,
      phoneNumber: phone,
      amount: charged,
      accountReference: String(accountReference ?? store.name),
      description: String(transactionDesc ?? 'Payment'),
    })
    // Without an answer the outcome is open, so nothing is marked as refused. The till gets the
    // provisional reference, and the callback can still settle the payment.
    if (!answer) return success
    if (answer.ResponseCode !== '0')
      return refuse(answer.ResponseDescription ?? 'M-Pesa refused the request.')
    // From here on the payment carries M-Pesa's own reference, which the callback also reports.
    await recordAnswer(store, request.id, { reference: answer.CheckoutRequestID })
    return { ...success, message: answer.CustomerMessage ?? '', checkoutRequestID: answer.CheckoutRequestID }
  } catch (error) {
    // Closes the request before the error goes on, so that the payment isn't left waiting.
    await refuse(error instanceof Error ? error.message : 'M-Pesa refused the request.')
    throw error
  }
}

export default stkPush
