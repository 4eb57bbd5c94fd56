import type Stripe from 'stripe'
import type { Backend } from '../backend.ts'
import { minorUnits, platformStripe } from '../payments/platform-stripe.ts'

export const ADVERTISING = 'Advertising'
const ask = platformStripe(ADVERTISING)

type Intent = Pick<Stripe.PaymentIntent, 'id' | 'status' | 'client_secret' | 'amount_received' | 'currency'>

export interface Booking {
  id: string
  currency: string
  amount: number
  refund_amount: number
  payment_intent_id: string | null
}

/** Prepares the card payment of a held booking and returns its client secret; asked again, the same one. */
export async function openPayment(backend: Backend, booking: Booking): Promise<string | null> {
  const { database } = backend
  try {
    const intent = await ask<Intent>(
      backend,
      'payment_intents',
      {
        amount: minorUnits(booking.amount, booking.currency),
        currency: booking.currency.toLowerCase(),
        'automatic_payment_methods[enabled]': 'true',
        // The payment is confirmed inside a dialog, which has no page to return to.
        'automatic_payment_methods[allow_redirects]': 'never',
        'metadata[ad_booking_id]': booking.id,
      },
      `ad-booking-${booking.id}`,
    )
    await database.query('update ad_bookings set payment_intent_id = $2 where id = $1', [
      booking.id,
      intent.id,
    ])
    return intent.client_secret
  } catch (failure) {
    // Nobody has the secret, so nobody can pay: the slot is released immediately.
    await database.query('delete from ad_bookings where id = $1 and payment_intent_id is null', [booking.id])
    throw failure
  }
}

/** Checks an unpaid booking with the payment processor: records its payment, or releases an expired hold. */
export async function checkPayment(backend: Backend, bookingId: string): Promise<void> {
  const { database } = backend
  const [booking] = await database.query<Booking & { is_expired: boolean }>(
    `select *, hold_expires_at <= app.now() as is_expired from ad_bookings where id = $1 and amount_paid is null`,
    [bookingId],
  )
  if (!booking) return
  const path = `payment_intents/${booking.payment_intent_id}`
  const intent = booking.payment_intent_id ? await ask<Intent>(backend, path) : null
  if (intent?.status === 'succeeded') {
    const isInFull =
      intent.currency === booking.currency.toLowerCase() &&
      intent.amount_received >= Number(minorUnits(booking.amount, booking.currency))
    if (!isInFull) throw new Error(`Payment ${intent.id} does not cover ad booking ${booking.id}`)
    await database.query('select app.note_ad_payment($1)', [booking.id])
    return
  }
  if (intent?.status !== 'canceled') {
    if (!booking.is_expired || intent?.status === 'processing') return
    // Fails if the payment went through meanwhile, which the next check then notes.
    if (intent) await ask<Intent>(backend, `${path}/cancel`, {})
  }
  await database.query(
    `update ad_bookings set status = 'cancelled' where id = $1 and status = 'pending_payment'`,
    [booking.id],
  )
}

export async function refundBooking(backend: Backend, bookingId: string): Promise<void> {
  const { database } = backend
  const [booking] = await database.query<Booking & { payment_intent_id: string }>(
    `select * from ad_bookings
     where id = $1 and refund_amount > 0 and refunded_at is null and payment_intent_id is not null`,
    [bookingId],
  )
  if (!booking) return
  const payment_intent = booking.payment_intent_id
  // An idempotency key lasts a day and would repeat a refusal, so look for an earlier attempt's refund instead.
  const earlier = await ask<{ data: Pick<Stripe.Refund, 'status' | 'metadata'>[] }>(
    backend,
    `refunds?payment_intent=${payment_intent}`,
  )
  const isRefunded = earlier.data.some(
    ({ status, metadata }) =>
      metadata?.ad_booking_id === booking.id && status !== 'failed' && status !== 'canceled',
  )
  if (!isRefunded) {
    const { status } = await ask<Pick<Stripe.Refund, 'status'>>(backend, 'refunds', {
      payment_intent,
      amount: minorUnits(booking.refund_amount, booking.currency),
      'metadata[ad_booking_id]': booking.id,
    })
    if (status === 'failed') throw new Error(`The refund of ad booking ${booking.id} failed`)
  }
  await database.query('update ad_bookings set refunded_at = app.now() where id = $1', [booking.id])
}
