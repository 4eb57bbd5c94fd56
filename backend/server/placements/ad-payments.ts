import type Stripe from 'stripe'
import type { Backend } from '../backend.ts'
import { isRefused, minorUnits, platformStripe } from '../payments/platform-stripe.ts'

export const ADVERTISING = 'Advertising'
const callStripe = platformStripe(ADVERTISING)

type Intent = Pick<Stripe.PaymentIntent, 'id' | 'status' | 'client_secret' | 'amount_received' | 'currency'>

export interface Booking {
  id: string
  currency: string
  amount: number
  refund_amount: number
  payment_intent_id: string | null
  bid_amount: number | null
}

interface Bid extends Booking {
  status: string
  is_expired: boolean
  card_setup_id: string
}

type CardSetup = Pick<Stripe.SetupIntent, 'id' | 'status' | 'client_secret'> & {
  customer: string | null
  payment_method: string | null
}

/** Prepares the card form of a bid, which keeps the card and charges nothing. */
async function openCardSetup(backend: Backend, { id }: Booking): Promise<string | null> {
  const customer = await callStripe<Pick<Stripe.Customer, 'id'>>(
    backend,
    'customers',
    { 'metadata[ad_booking_id]': id },
    `ad-customer-${id}`,
  )
  const setup = await callStripe<CardSetup>(
    backend,
    'setup_intents',
    {
      customer: customer.id,
      usage: 'off_session' satisfies Stripe.SetupIntentCreateParams.Usage,
      'automatic_payment_methods[enabled]': 'true',
      'automatic_payment_methods[allow_redirects]': 'never',
      'metadata[ad_booking_id]': id,
    },
    `ad-card-${id}`,
  )
  await backend.database.query('update ad_bookings set card_setup_id = $2 where id = $1', [id, setup.id])
  return setup.client_secret
}

/** Prepares the card form of a held booking and returns its client secret; asked again, the same one. */
export async function openPayment(backend: Backend, booking: Booking): Promise<string | null> {
  const { database } = backend
  try {
    if (booking.bid_amount !== null) return await openCardSetup(backend, booking)
    const intent = await callStripe<Intent>(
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
    await database.query(
      'delete from ad_bookings where id = $1 and payment_intent_id is null and card_setup_id is null',
      [booking.id],
    )
    throw failure
  }
}

/** Places a bid whose card is known, and releases one whose card form was abandoned. */
async function checkCard(backend: Backend, bid: Bid): Promise<void> {
  const path = `setup_intents/${bid.card_setup_id}`
  const { status } = await callStripe<CardSetup>(backend, path)
  if (status === 'succeeded') {
    await backend.database.query('select app.note_ad_card($1)', [bid.id])
    return
  }
  if (status !== 'canceled') {
    if (!bid.is_expired || status === 'processing') return
    await callStripe<CardSetup>(backend, `${path}/cancel`, {})
  }
  await releaseHold(backend, bid.id)
}

/** A restored backup doesn't know of it, and an idempotency key lasts a day. */
async function findCharge(backend: Backend, bid: Bid, customer: string | null): Promise<Intent | undefined> {
  if (!customer) return undefined
  const { data } = await callStripe<{ data: (Intent & Pick<Stripe.PaymentIntent, 'metadata'>)[] }>(
    backend,
    `payment_intents?customer=${customer}`,
  )
  return data.find(({ metadata }) => metadata.ad_booking_id === bid.id)
}

/**
 * Charges a bid that won, or finds out whether one was charged that has ended meanwhile. The payment is stored before it
 * is confirmed, so that no repeat charges twice.
 */
async function chargeWinner(backend: Backend, bid: Bid): Promise<void> {
  const { database } = backend
  let paymentId = bid.payment_intent_id
  if (!paymentId) {
    const { customer, payment_method } = await callStripe<CardSetup>(
      backend,
      `setup_intents/${bid.card_setup_id}`,
    )
    const form = {
      amount: minorUnits(bid.amount, bid.currency),
      currency: bid.currency.toLowerCase(),
      customer: customer ?? '',
      payment_method: payment_method ?? '',
      'automatic_payment_methods[enabled]': 'true',
      'automatic_payment_methods[allow_redirects]': 'never',
      'metadata[ad_booking_id]': bid.id,
    }
    const payment =
      (await findCharge(backend, bid, customer)) ??
      (await callStripe<Intent>(backend, 'payment_intents', form, `ad-bid-${bid.id}`).catch((failure) => {
        // Such as an amount too small for a card, which would hold up the auction for as long as the booking runs.
        if (isRefused(failure)) return null
        throw failure
      }))
    if (!payment) {
      await database.query('select app.decline_ad_bid($1)', [bid.id])
      return
    }
    paymentId = payment.id
    const [storedPayment] = await database.query(
      `update ad_bookings set payment_intent_id = $2
       where id = $1 and status = 'active' and amount_paid is null returning id`,
      [bid.id, paymentId],
    )
    if (!storedPayment) return
  }
  const path = `payment_intents/${paymentId}`
  let { status } = await callStripe<Intent>(backend, path)
  const hasEnded = bid.status !== 'active'
  if (status === 'requires_confirmation' && !hasEnded) {
    // A declined card is a failure too: the payment itself tells what became of it.
    await callStripe<Intent>(backend, `${path}/confirm`, { off_session: 'true' }).catch(() => {})
    status = (await callStripe<Intent>(backend, path)).status
  }
  if (status === 'succeeded') await database.query('select app.note_ad_charge($1)', [bid.id])
  const isDeclined = status === 'requires_payment_method' || status === 'requires_action'
  if (isDeclined || (status === 'requires_confirmation' && hasEnded)) {
    await callStripe<Intent>(backend, `${path}/cancel`, {})
    status = 'canceled'
  }
  if (status === 'canceled') await database.query('select app.decline_ad_bid($1)', [bid.id])
}

async function releaseHold({ database }: Backend, bookingId: string): Promise<void> {
  await database.query(
    `update ad_bookings set status = 'cancelled' where id = $1 and status = 'pending_payment'`,
    [bookingId],
  )
}

/** Checks an unpaid booking with the payment processor: records its payment, or releases an expired hold. */
export async function checkPayment(backend: Backend, bookingId: string): Promise<void> {
  const { database } = backend
  const [booking] = await database.query<Bid | (Booking & { is_expired: boolean; card_setup_id: null })>(
    `select *, hold_expires_at <= app.now() as is_expired from ad_bookings where id = $1 and amount_paid is null`,
    [bookingId],
  )
  if (!booking) return
  if (booking.card_setup_id !== null) {
    if (booking.status === 'pending_payment') await checkCard(backend, booking)
    else if (booking.status === 'active' || booking.payment_intent_id) await chargeWinner(backend, booking)
    return
  }
  const path = `payment_intents/${booking.payment_intent_id}`
  const intent = booking.payment_intent_id ? await callStripe<Intent>(backend, path) : null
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
    if (intent) await callStripe<Intent>(backend, `${path}/cancel`, {})
  }
  await releaseHold(backend, booking.id)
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
  const earlierRefunds = await callStripe<{ data: Pick<Stripe.Refund, 'status' | 'metadata'>[] }>(
    backend,
    `refunds?payment_intent=${payment_intent}`,
  )
  const isRefunded = earlierRefunds.data.some(
    ({ status, metadata }) =>
      metadata?.ad_booking_id === booking.id && status !== 'failed' && status !== 'canceled',
  )
  if (!isRefunded) {
    const { status } = await callStripe<Pick<Stripe.Refund, 'status'>>(backend, 'refunds', {
      payment_intent,
      amount: minorUnits(booking.refund_amount, booking.currency),
      'metadata[ad_booking_id]': booking.id,
    })
    if (status === 'failed') throw new Error(`The refund of ad booking ${booking.id} failed`)
  }
  await database.query('update ad_bookings set refunded_at = app.now() where id = $1', [booking.id])
}
