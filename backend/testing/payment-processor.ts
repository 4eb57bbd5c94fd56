import type Stripe from 'stripe'
import { type HeardRequest, openStandIn } from './stand-in.ts'

interface Payment {
  id: string
  status: Stripe.PaymentIntent.Status
  amount: number
  received: number
  refunded: number
  currency: string
  group: string
  /** An account that is paid by the capture itself. */
  direct: string | null
  /** What the platform receives for it, where its account is in another currency. */
  settled?: { amount: number; currency: string }
  /** How it stands with the buyer's bank, which has taken the payment back. */
  chargeback?: Stripe.Dispute.Status
}

/** How the next request that moves money fares: `late` is carried out after its sender has given up. */
export type Mood = 'well' | 'late' | 'twice' | 'never' | 'refused'

const refusal = () => Response.json({ error: { message: 'Not possible.' } }, { status: 400 })
const LATE_MS = 150

/**
 * A payment processor with books of its own: payment pages, payments, refunds and transfers to suppliers. Like the real
 * one it does nothing twice under one idempotency key.
 */
export async function openPaymentProcessor() {
  const pages = new Map<string, { id: string; status: string; payment: Payment }>()
  const payments = new Map<string, Payment>()
  const transfers: Record<'amount' | 'currency' | 'destination' | 'transfer_group', string>[] = []
  const answers = new Map<string, object>()
  const underway = new Set<string>()
  let moodOf = (): Mood => 'well'

  const shownPage = ({ id, status, payment }: { id: string; status: string; payment: Payment }) => ({
    id,
    status,
    url: `https://pay.example/${id}`,
    payment_intent: status === 'complete' ? payment.id : null,
  })
  const shown = ({
    id,
    status,
    amount,
    received,
    refunded,
    currency,
    direct,
    settled,
    chargeback,
  }: Payment) => ({
    id,
    status,
    amount,
    amount_received: received,
    transfer_data: direct && { destination: direct },
    latest_charge: {
      id: `ch_${id}`,
      disputed: Boolean(chargeback),
      // The real one counts what wasn't captured among the refunds.
      amount_refunded: refunded + (received ? amount - received : 0),
      balance_transaction: received ? (settled ?? { amount: received, currency }) : null,
    },
  })
  const add = (amount: number, group: string, direct: string | null, currency = 'usd') => {
    const id = `pi_${payments.size + 1}`
    const payment: Payment = {
      id,
      status: 'requires_payment_method',
      amount,
      received: 0,
      refunded: 0,
      currency,
      group,
      direct,
    }
    payments.set(id, payment)
    return payment
  }

  const moving =
    (work: (form: Record<string, string>, id: string) => object | null) =>
    async ({ form, headers, path }: HeardRequest, { id = '' }: Record<string, string>) => {
      const key = `${path} ${headers['idempotency-key'] ?? crypto.randomUUID()}`
      if (underway.has(key)) return Response.json({ error: { message: 'Key in use.' } }, { status: 409 })
      const act = () => {
        const answer = answers.get(key) ?? work(form, id)
        if (answer) answers.set(key, answer)
        underway.delete(key)
        return answer ?? refusal()
      }
      const mood = moodOf()
      if (mood === 'refused') return refusal()
      if (mood === 'never') return new Promise(() => {})
      if (mood === 'late') {
        underway.add(key)
        return new Promise((done) => setTimeout(() => done(act()), LATE_MS))
      }
      if (mood === 'twice') act()
      return act()
    }

  const standIn = await openStandIn({
    'POST /v1/checkout/sessions': moving((form) => {
      // Known to versions before September 2026 only.
      if (form['payment_method_types[0]']) return null
      const price = 'line_items[0][price_data]'
      const payment = add(
        Number(form[`${price}[unit_amount]`]),
        form['payment_intent_data[transfer_group]'] ?? '',
        null,
        form[`${price}[currency]`],
      )
      const page = { id: `cs_${payment.id}`, status: 'open', payment }
      pages.set(page.id, page)
      return shownPage(page)
    }),
    'GET /v1/checkout/sessions/:id': (_, { id = '' }) => {
      const page = pages.get(id)
      return page ? shownPage(page) : refusal()
    },
    'POST /v1/checkout/sessions/:id/expire': moving((_, id) => {
      const page = pages.get(id)
      if (page?.status !== 'open') return null
      page.status = 'expired'
      return shownPage(page)
    }),
    'GET /v1/payment_intents/:id': (_, { id = '' }) => {
      const payment = payments.get(id)
      return payment ? shown(payment) : refusal()
    },
    'GET /v1/charges': ({ query }) => ({
      data: [...payments.values()]
        .filter(({ group, received }) => group === query.transfer_group && received)
        .map(({ id, received, refunded }) => ({
          payment_intent: id,
          paid: true,
          refunded: refunded === received,
        })),
    }),
    'GET /v1/disputes': ({ query }) => {
      const { amount, chargeback } = payments.get(query.payment_intent ?? '') ?? {}
      return { data: chargeback ? [{ amount, status: chargeback }] : [] }
    },
    'POST /v1/payment_intents/:id/capture': moving((form, id) => {
      const payment = payments.get(id)
      if (payment?.status !== 'requires_capture') return null
      payment.status = 'succeeded'
      payment.received = Number(form.amount_to_capture)
      return shown(payment)
    }),
    'POST /v1/payment_intents/:id/cancel': moving((_, id) => {
      const payment = payments.get(id)
      if (payment?.status !== 'requires_capture') return null
      payment.status = 'canceled'
      return shown(payment)
    }),
    'GET /v1/transfers': ({ query }) => ({
      data: transfers.filter(({ transfer_group }) => transfer_group === query.transfer_group),
    }),
    'POST /v1/transfers': moving(({ amount = '', currency = '', destination = '', transfer_group = '' }) => {
      transfers.push({ amount, currency, destination, transfer_group })
      return {}
    }),
    'POST /v1/refunds': moving((form) => {
      const payment = payments.get(form.payment_intent ?? '')
      const amount = Number(form.amount)
      // What went to the supplier with the payment comes back only if that is asked for.
      if (!payment || payment.refunded + amount > payment.received) return null
      if (Boolean(payment.direct) !== (form.reverse_transfer === 'true')) return null
      payment.refunded += amount
      return { status: 'succeeded' }
    }),
  })

  return {
    ...standIn,
    payments,
    transfers,
    /** Every request that moves money fares as this says. */
    behave: (mood: Mood | (() => Mood)) => {
      moodOf = typeof mood === 'string' ? () => mood : mood
    },
    /** The buyer pays on a page, unless it is closed. */
    pay(pageId: string) {
      const page = pages.get(pageId)
      if (page?.status !== 'open') return
      page.status = 'complete'
      page.payment.status = 'succeeded'
      page.payment.received = page.payment.amount
    },
    /** A card hold in a supplier's favour, as older orders have. */
    hold(amount: number, account: string) {
      const payment = add(amount, '', account)
      payment.status = 'requires_capture'
      return payment
    },
    /** Where the money of a payment is, in cents. */
    whereIs(payment: Payment) {
      const sentAmount = transfers
        .filter(({ transfer_group }) => payment.group && transfer_group === payment.group)
        .reduce((sum, { amount }) => sum + Number(amount), 0)
      const keptAmount = payment.received - payment.refunded
      const supplier = payment.direct ? keptAmount : sentAmount
      return { supplier, buyer: payment.amount - keptAmount, platform: keptAmount - supplier }
    },
  }
}
