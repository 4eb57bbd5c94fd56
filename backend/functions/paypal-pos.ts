import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { chargeOf, PAYPAL_WHOLE, recordPaymentRequest } from '../server/payments/money.ts'
import { connectPaypal, recordCapture } from '../server/payments/paypal.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** Takes payments at the till through the store's own PayPal account. */
const paypalPos: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, amount, reference, orderId, checkoutKey } = call.body
  if (action === 'create') {
    const charge = await chargeOf(store, amount, store.setting('paypal_default_currency'))
    const order = await connectPaypal(store)
    const site = call.backend.settings.publicUrl
    const created = await order(
      '',
      {
        intent: 'CAPTURE',
        purchase_units: [
          {
            custom_id: String(reference),
            amount: {
              currency_code: charge.currency,
              value: charge.charged.toFixed(PAYPAL_WHOLE.has(charge.currency) ? 0 : 2),
            },
          },
        ],
        application_context: {
          user_action: 'PAY_NOW',
          shipping_preference: 'NO_SHIPPING',
          // The customer has only approved the payment: the till takes it.
          return_url: `${site}/payment-success?approved`,
          cancel_url: `${site}/payment-cancelled`,
        },
      },
      String(reference),
    )
    await recordPaymentRequest(store, { provider: 'paypal', reference: created.id, ...charge, checkoutKey })
    const approval = created.links?.find(({ rel }) => rel === 'approve' || rel === 'payer-action')
    return { id: created.id, approveUrl: approval?.href ?? null, currency: charge.currency }
  }

  if (typeof orderId !== 'string' || !/^[\w-]+$/.test(orderId)) {
    throw new HttpError('invalid_request', 'The PayPal order is not named.')
  }
  const order = await connectPaypal(store)
  if (action === 'status') return { status: (await order(`/${orderId}`)).status }
  if (action === 'capture') {
    const present = await order(`/${orderId}`)
    // Asked twice, an order that is paid answers its payment again.
    const done = present.status === 'COMPLETED' ? present : await order(`/${orderId}/capture`, {}, orderId)
    return recordCapture(store, done)
  }
  throw new HttpError('unknown_action', 'This action is not known.')
}

export default paypalPos
