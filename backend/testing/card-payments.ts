/*
 * Plays the part of Stripe's API for payments, kept cards and refunds, with its records in memory.
 * The HTTP handlers serve the backend, while the returned functions do what a merchant does in the
 * browser or set up a failure. A payment without a card waits for `pay`; one that names a payment
 * method waits for the confirm request. To charge a kept card, a test first has the backend create
 * a setup intent, then calls `keepCard`, whose payment method the later payment names. Both sides
 * change the same objects in place, so a change made by one is seen by the other.
 */
import type Stripe from 'stripe'
import { openStandIn } from './stand-in.ts'

type Intent = Pick<
  Stripe.PaymentIntent,
  | 'id'
  | 'status'
  | 'client_secret'
  | 'amount'
  | 'amount_received'
  | 'currency'
  | 'payment_method'
  | 'customer'
  | 'metadata'
>
type Refund = Pick<Stripe.Refund, 'amount' | 'status' | 'payment_intent' | 'metadata'>

type Setup = Pick<Stripe.SetupIntent, 'id' | 'status' | 'client_secret' | 'customer' | 'payment_method'>

const refusal = (message: string) => Response.json({ error: { message } }, { status: 400 })

/** Stands in for Stripe's payment intents and refunds. */
export async function openCardPayments() {
  const intents = new Map<string, Intent>()
  // Payments by idempotency key. One sent without a key is filed under its own id, so looking up
  // `undefined` finds nothing and two such requests make two payments.
  const byKey = new Map<string | undefined, Intent>()
  const refunds: Refund[] = []
  const setups = new Map<string, Setup>()
  // Holds payment method ids such as `pm_seti_1a2b3c4d`, not the ids of setups.
  const declined = new Set<string>()
  let losesAnswers = false
  const standIn = await openStandIn({
    'POST /v1/payment_intents': ({ form, headers }) => {
      const amount = Number(form.amount)
      // The smallest amount accepted is 50: 49 is refused, and so is a missing amount, which
      // becomes NaN.
      if (!Number.isInteger(amount) || amount < 50) return refusal('Invalid amount')
      const id = `pi_${crypto.randomUUID().slice(0, 8)}`
      // A repeated key returns the first payment in its present state, even if the new request
      // names another amount. The id generated above is then dropped.
      const intent = byKey.get(headers['idempotency-key']) ?? {
        id,
        amount,
        amount_received: 0,
        currency: form.currency ?? '',
        status: form.payment_method ? 'requires_confirmation' : 'requires_payment_method',
        client_secret: `${id}_secret_test`,
        payment_method: form.payment_method ?? null,
        customer: form.customer ?? null,
        metadata: { ad_booking_id: form['metadata[ad_booking_id]'] ?? '' },
      }
      byKey.set(headers['idempotency-key'] ?? id, intent)
      intents.set(intent.id, intent)
      return intent
    },
    'GET /v1/payment_intents': ({ query }) => ({
      data: [...intents.values()].filter(({ customer }) => customer === query.customer),
    }),
    'GET /v1/payment_intents/:id': (_, { id = '' }) => intents.get(id) ?? refusal('No such payment'),
    'POST /v1/payment_intents/:id/cancel': (_, { id = '' }) => {
      const intent = intents.get(id)
      if (!intent || intent.status === 'succeeded') return refusal('This payment cannot be canceled')
      // `Object.assign` would take any status, so `satisfies` makes the compiler check it against
      // Stripe's own.
      return Object.assign(intent, { status: 'canceled' } satisfies Partial<Intent>)
    },
    'POST /v1/payment_intents/:id/confirm': (_, { id = '' }) => {
      const intent = intents.get(id)
      // An unknown id gives undefined here and is refused too, as is a second confirmation of a
      // payment that has succeeded.
      if (intent?.status !== 'requires_confirmation') return refusal('This payment cannot be confirmed')
      if (declined.has(String(intent.payment_method))) {
        // After a decline the payment no longer waits for confirmation, so confirming it again is
        // refused, but `pay` can still settle it.
        Object.assign(intent, { status: 'requires_payment_method' } satisfies Partial<Intent>)
        return Response.json({ error: { code: 'card_declined' } }, { status: 402 })
      }
      // The charge is recorded before the answer is chosen. With lost answers the caller sees a
      // 503 although the money was taken, and can learn the truth only by reading the payment
      // again.
      Object.assign(intent, { status: 'succeeded', amount_received: intent.amount } satisfies Partial<Intent>)
      if (losesAnswers) standIn.failNext('down')
      return losesAnswers ? Response.json({}, { status: 503 }) : intent
    },
    'POST /v1/customers': () => ({ id: `cus_${crypto.randomUUID().slice(0, 8)}` }),
    'POST /v1/setup_intents': ({ form }) => {
      const id = `seti_${crypto.randomUUID().slice(0, 8)}`
      const setup: Setup = {
        id,
        status: 'requires_payment_method',
        client_secret: `${id}_secret_test`,
        customer: form.customer ?? null,
        payment_method: null,
      }
      setups.set(id, setup)
      return setup
    },
    'GET /v1/setup_intents/:id': (_, { id = '' }) => setups.get(id) ?? refusal('No such card'),
    'POST /v1/setup_intents/:id/cancel': (_, { id = '' }) => {
      const setup = setups.get(id)
      // Once a card has been kept, its setup has succeeded and can't be canceled any more.
      if (setup?.status !== 'requires_payment_method') return refusal('This card cannot be canceled')
      return Object.assign(setup, { status: 'canceled' } satisfies Partial<Setup>)
    },
    'GET /v1/refunds': ({ query }) => ({
      data: refunds.filter((refund) => refund.payment_intent === query.payment_intent),
    }),
    'POST /v1/refunds': ({ form: { payment_intent = '', amount, ...form } }) => {
      // A payment that is unknown or unpaid has received 0, so a refund of 1 is already too much.
      if (Number(amount) > (intents.get(payment_intent)?.amount_received ?? 0)) return refusal('Too much')
      // Stripe's form encoding flattens nested fields, so metadata arrives under a key with
      // brackets.
      const metadata = { ad_booking_id: form['metadata[ad_booking_id]'] ?? '' }
      refunds.push({ payment_intent, amount: Number(amount), status: 'succeeded', metadata })
      return refunds.at(-1)
    },
  })
  return {
    ...standIn,
    intents,
    refunds,
    /** The merchant gives a card for a bid, which is declined when it is charged or not. Returns the form's id. */
    keepCard(clientSecret: string, isDeclined = false): string {
      // The id is the part of the secret before `_secret_`: `seti_1a2b3c4d_secret_test` leads to
      // `seti_1a2b3c4d`.
      const setup = setups.get(clientSecret.replace(/_secret_.*/, ''))
      if (setup?.status !== 'requires_payment_method') throw new Error(`${clientSecret} takes no card`)
      // The payment method's id is derived from the setup's, which lets `chargedTo` find the
      // charges from the setup id alone.
      Object.assign(setup, { status: 'succeeded', payment_method: `pm_${setup.id}` } satisfies Partial<Setup>)
      if (isDeclined) declined.add(`pm_${setup.id}`)
      return setup.id
    },
    /** Cards are charged, but neither that answer nor the next one arrives. */
    loseAnswers(isLosing: boolean) {
      losesAnswers = isLosing
    },
    /** What was charged to a card that was kept. */
    chargedTo: (setupId: string) =>
      [...intents.values()]
        .filter((intent) => intent.payment_method === `pm_${setupId}`)
        .map((intent) => intent.amount_received),
    /** A day later it knows no idempotency key any more. */
    forgetKeys: () => byKey.clear(),
    /** The merchant pays in the card form. Returns the payment's id. */
    pay(clientSecret: string): string {
      const intent = intents.get(clientSecret.replace(/_secret_.*/, ''))
      // Throws instead of answering with a refusal, so a test that pays twice or pays a canceled
      // payment fails at that spot.
      if (intent?.status !== 'requires_payment_method') throw new Error(`${clientSecret} can't be paid`)
      Object.assign(intent, { status: 'succeeded', amount_received: intent.amount } satisfies Partial<Intent>)
      return intent.id
    },
  }
}
