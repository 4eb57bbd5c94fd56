/*
 * Moves ad bookings along in the background. A schedule calls a database function once a minute,
 * and two jobs, queued with a booking id, check one booking's payment or refund it through the
 * shared payment functions.
 */
import * as z from 'zod'
import { defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { attemptRefund } from '../payments/refund-attempt.ts'
import { checkPayment, refundBooking } from './ad-payments.ts'

const payload = z.object({ bookingId: z.string() })

export const advanceAdBookings = defineSchedule({
  name: 'ads.advance',
  every: 'minute',
  run: async ({ backend }) => {
    await backend.database.query('select app.advance_ad_bookings()')
  },
})

export const checkAdPaymentJob = defineJob({
  name: 'ads.check-payment',
  payload,
  run: ({ bookingId }, { backend }) => checkPayment(backend, bookingId),
})

export const refundAdBookingJob = defineJob({
  name: 'ads.refund',
  payload,
  attempts: WEEK_OF_ATTEMPTS,
  // The refund is handed over as a function, so nothing is refunded until attemptRefund calls it.
  run: ({ bookingId }, context) =>
    attemptRefund(
      context,
      {
        payment: `for the ad booking ${bookingId}`,
        about: 'The ad was not shown as booked, and the merchant was told that they get the rest back.',
      },
      () => refundBooking(context.backend, bookingId),
    ),
})
