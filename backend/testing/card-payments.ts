import type Stripe from 'stripe'
import { openStandIn } from './stand-in.ts'

type Intent = Pick<
  Stripe.PaymentIntent,
  'id' | 'status' | 'client_secret' | 'amount' | 'amount_received' | 'currency'
>
type Refund = Pick<Stripe.Refund, 'amount' | 'status' | 'payment_intent' | 'metadata'>

const refusal = (message: string) => Response.json({ error: { message } }, { status: 400 })

/** Stands in for Stripe's payment intents and refunds. */
export async function openCardPayments() {
  const intents = new Map<string, Intent>()
  const byKey = new Map<string | undefined, Intent>()
  const refunds: Refund[] = []
  const standIn = await openStandIn({
    'POST /v1/payment_intents': ({ form, headers }) => {
      const amount = Number(form.amount)
      if (!Number.isInteger(amount) || amount < 50) return refusal('Invalid amount')
      const id = `pi_${crypto.randomUUID().slice(0, 8)}`
      const intent = byKey.get(headers['idempotency-key']) ?? {
        id,
        amount,
        amount_received: 0,
        currency: form.currency ?? '',
        status: 'requires_payment_method',
        client_secret: `${id}_secret_test`,
      }
      byKey.set(headers['idempotency-key'] ?? id, intent)
      intents.set(intent.id, intent)
      return intent
    },
    'GET /v1/payment_intents/:id': (_, { id = '' }) => intents.get(id) ?? refusal('No such payment'),
    'POST /v1/payment_intents/:id/cancel': (_, { id = '' }) => {
      const intent = intents.get(id)
      if (intent?.status !== 'requires_payment_method') return refusal('This payment cannot be canceled')
      return Object.assign(intent, { status: 'canceled' } satisfies Partial<Intent>)
    },
    'GET /v1/refunds': ({ query }) => ({
      data: refunds.filter((refund) => refund.payment_intent === query.payment_intent),
    }),
    'POST /v1/refunds': ({ form: { payment_intent = '', amount, ...form } }) => {
      if (Number(amount) > (intents.get(payment_intent)?.amount_received ?? 0)) return refusal('Too much')
      const metadata = { ad_booking_id: form['metadata[ad_booking_id]'] ?? '' }
      refunds.push({ payment_intent, amount: Number(amount), status: 'succeeded', metadata })
      return refunds.at(-1)
    },
  })
  return {
    ...standIn,
    intents,
    refunds,
    /** The merchant pays in the card form. Returns the payment's id. */
    pay(clientSecret: string): string {
      const intent = intents.get(clientSecret.replace(/_secret_.*/, ''))
      if (intent?.status !== 'requires_payment_method') throw new Error(`${clientSecret} can't be paid`)
      Object.assign(intent, { status: 'succeeded', amount_received: intent.amount } satisfies Partial<Intent>)
      return intent.id
    },
  }
}
