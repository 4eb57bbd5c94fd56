/*
 * Checks a store's M-Pesa credentials by connecting with them and, for a live store given a phone
 * number, by sending a payment request for 1. Outcomes come back as `success` with a message to
 * display.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { connectMpesa, sendPush } from '../server/payments/mpesa.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** Tries the stored M-Pesa credentials; a failed trial is an answer, not an error. */
const testConfig: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'manage_settings', 'manage_payment_providers')
  if (call.body.provider !== 'mpesa') {
    return { success: false, message: 'Only M-Pesa credentials can be tried here.' }
  }
  // The permission check stays outside this block, so a refused caller gets a real error instead
  // of a failed trial.
  try {
    await connectMpesa(store)
    const { testPhoneNumber } = call.body
    if (!testPhoneNumber || !store.isLive('mpesa')) {
      return { success: true, message: 'M-Pesa accepts your credentials.' }
    }
    // Only digits of the phone number are passed on, so "+254 7-1" becomes "25471".
    const answer = await sendPush(store, store.setting('mpesa_business_number') ?? '', {
      paymentId: crypto.randomUUID(),
      phoneNumber: String(testPhoneNumber).replace(/\D/g, ''),
      amount: 1,
      accountReference: 'Test',
      description: 'Test',
    })
    if (!answer) return { success: false, message: 'M-Pesa does not answer. Please try again.' }
    return answer.ResponseCode === '0'
      ? {
          success: true,
          message: 'M-Pesa accepts your credentials. A request for KES 1 is on its way to the phone.',
        }
      : { success: false, message: answer.ResponseDescription ?? 'M-Pesa refused the request.' }
  } catch (error) {
    // An `HttpError` becomes the trial's answer; other errors are rethrown.
    if (error instanceof HttpError) return { success: false, message: error.message }
    throw error
  }
}

export default testConfig
