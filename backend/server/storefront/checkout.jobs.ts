import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { Continuation, defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { attemptRefund } from '../payments/refund-attempt.ts'
import { refundPayment, settleOpenPayments } from './checkout-payments.ts'

const payload = z.object({ checkoutId: z.string() })

const release = ({ database }: Backend, checkoutId: string) =>
  database.query('select app.release_checkout($1)', [checkoutId])

/** Only once the processor has said that they are unpaid. */
const endUnpaidOrders = ({ database }: Backend, checkoutId: string) =>
  database.query('select app.end_unpaid_orders($1)', [checkoutId])

/** Finds a payment that no browser reported, as when a phone drops the shop's page for the payment prompt. */
export const findPayment = defineJob({
  name: 'storefront.find-payment',
  payload,
  run: async ({ checkoutId }, { backend }) => {
    await settleOpenPayments(backend, checkoutId)
    await backend.database.query('select app.look_for_payment($1)', [checkoutId])
  },
})

/** Half an hour after the last attempt to pay. While the processor can't be asked, the stock stays held. */
export const expireCheckout = defineJob({
  name: 'storefront.expire-checkout',
  attempts: WEEK_OF_ATTEMPTS,
  payload,
  run: async ({ checkoutId }, { backend }) => {
    const statuses = await settleOpenPayments(backend, checkoutId)
    // An attempt made meanwhile has queued its own expiry.
    await backend.database.query(
      `select app.release_checkout($1, is_declined => $2) where not exists (
         select from app.checkout_payments where checkout_id = $1 and created_at > app.now() - interval '29 minutes')`,
      [checkoutId, statuses.includes('declined')],
    )
    await endUnpaidOrders(backend, checkoutId)
  },
})

const DAY_SECONDS = 86_400

/**
 * A day later: finds money that came late or twice, and frees the stock whatever the processor says. What was not paid by
 * then may still be, where a payment is stuck at a bank or phone network, so the processor is asked daily for a week.
 */
export const closeCheckout = defineJob({
  name: 'storefront.close-checkout',
  attempts: WEEK_OF_ATTEMPTS,
  payload,
  run: async ({ checkoutId }, { backend }) => {
    await settleOpenPayments(backend, checkoutId).finally(() => release(backend, checkoutId))
    await endUnpaidOrders(backend, checkoutId)
    const openPayments = await backend.database.query(
      `select from app.checkout_payments
       where checkout_id = $1 and status = 'open' and created_at > app.now() - interval '1 week'`,
      [checkoutId],
    )
    return openPayments.length ? new Continuation({ afterSeconds: DAY_SECONDS }) : undefined
  },
})

const UNUSED =
  'It came too late, came twice or was not the sum of the order. The shopper was told that they get it back. You can also refund it at the payment processor yourself.'

export const refundUnusedPayment = defineJob({
  name: 'storefront.refund-payment',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ reference: z.string() }),
  run: ({ reference }, context) =>
    attemptRefund(context, { payment: reference, about: UNUSED }, () =>
      refundPayment(context.backend, reference),
    ),
})
