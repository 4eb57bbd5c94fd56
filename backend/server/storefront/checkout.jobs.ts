import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { DEFAULT_ATTEMPTS, defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { refundPayment, settleOpenPayments } from './checkout-payments.ts'

const payload = z.object({ checkoutId: z.string() })

const release = ({ database }: Backend, checkoutId: string) =>
  database.query('select app.release_checkout($1)', [checkoutId])

/** Half an hour after the last attempt to pay. While the processor can't be asked, the stock stays held. */
export const expireCheckout = defineJob({
  name: 'storefront.expire-checkout',
  payload,
  run: async ({ checkoutId }, { backend }) => {
    const statuses = await settleOpenPayments(backend, checkoutId)
    // An attempt made meanwhile has queued its own expiry.
    await backend.database.query(
      `select app.release_checkout($1, is_declined => $2) where not exists (
         select from app.checkout_payments where checkout_id = $1 and created_at > app.now() - interval '29 minutes')`,
      [checkoutId, statuses.includes('declined')],
    )
  },
})

/** A day later: finds money that came late or twice, and frees the stock whatever the processor says. */
export const closeCheckout = defineJob({
  name: 'storefront.close-checkout',
  attempts: WEEK_OF_ATTEMPTS,
  payload,
  run: ({ checkoutId }, { backend }) =>
    settleOpenPayments(backend, checkoutId).finally(() => release(backend, checkoutId)),
})

/** No page lists these payments, so whoever keeps the processor's account is told of one that can't be sent back. */
const tellOperators = ({ database }: Backend, reference: string, reason: string) =>
  database.query('select app.mail_operators($1, $2::text::jsonb)', [
    'money_movement',
    JSON.stringify({
      subject: `The payment ${reference} could not be refunded`,
      text: [
        'A shopper’s payment came too late, came twice or was not the sum of the order. They were told that they get it back.',
        `The refund has failed: ${reason}`,
        'It is tried again every hour for a week. You can also make it at the payment processor yourself.',
      ],
    }),
  ])

export const refundUnusedPayment = defineJob({
  name: 'storefront.refund-payment',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ reference: z.string() }),
  run: async ({ reference }, { backend, attempt }) => {
    try {
      await refundPayment(backend, reference)
    } catch (failure) {
      if (attempt === DEFAULT_ATTEMPTS)
        await tellOperators(backend, reference, failure instanceof Error ? failure.message : 'unknown')
      throw failure
    }
  },
})
