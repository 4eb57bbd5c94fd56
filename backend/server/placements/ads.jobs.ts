import * as z from 'zod'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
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
  attempts: 20,
  run: ({ bookingId }, { backend }) => refundBooking(backend, bookingId),
})
