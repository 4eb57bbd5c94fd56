/*
 * Takes card payments through Stripe Checkout with the store's own key, and checks the signatures
 * of Stripe's events. `openSession` creates the page where the customer pays, and `checkSession`
 * later fetches the session, lets `moneyOf` work out what it brought and records that. The
 * `stripe` object maps these steps to the states of a payment. Amounts pass through `stripeUnits`
 * in both directions, so the two conversions must stay each other's inverse.
 */
import type Stripe from 'stripe'
import { type EdgeCall, HttpError } from '../edge-function.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { type Charge, recordPayment, stripeUnits } from './money.ts'
import type { PaymentPages } from './payment-account.ts'
import { isSame, signatureOf } from './signature.ts'
import type { PayingStore } from './store.ts'

export interface StripeSession
  extends Pick<
    Stripe.Checkout.Session,
    'id' | 'url' | 'status' | 'payment_status' | 'amount_total' | 'currency' | 'metadata'
  > {
  /** Its id, since we never ask for it to be expanded. */
  payment_intent: string | null
}

export async function callStripe(
  store: PayingStore,
  path: string,
  form?: Record<string, string>,
): Promise<StripeSession> {
  const bearer = await store.credential('stripe_secret_key')
  return store.ask<StripeSession>('stripe', `/v1/checkout/sessions${path}`, { bearer, form })
}

interface SessionPages {
  successUrl?: unknown
  cancelUrl?: unknown
}

/**
 * `canParse` has to come first, since `new URL` throws on text that is no address. Other schemes,
 * such as "javascript:", are turned down.
 */
const isWebAddress = (url: unknown): url is string =>
  typeof url === 'string' && URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)

/** Creates a Stripe Checkout session. */
export function openSession(
  store: PayingStore,
  { charged, currency }: Charge,
  { successUrl, cancelUrl }: SessionPages,
  email?: unknown,
  notes: object = {},
): Promise<StripeSession> {
  if (!isWebAddress(successUrl) || !isWebAddress(cancelUrl)) {
    throw new HttpError('invalid_request', 'The payment needs the pages to return to.')
  }
  // `store_id` comes last so that a note of the same name can't replace it.
  const metadata = Object.entries({ ...notes, store_id: store.id })
  return callStripe(store, '', {
    mode: 'payment',
    success_url: successUrl,
    cancel_url: cancelUrl,
    ...(typeof email === 'string' && email && { customer_email: email }),
    'line_items[0][quantity]': '1',
    'line_items[0][price_data][currency]': currency.toLowerCase(),
    'line_items[0][price_data][unit_amount]': String(Math.round(charged * stripeUnits(currency))),
    'line_items[0][price_data][product_data][name]': store.name,
    ...Object.fromEntries(metadata.map(([name, value]) => [`metadata[${name}]`, String(value)])),
  })
}

/** What a session has brought; null while it is unpaid. */
export function moneyOf(session: StripeSession) {
  const currency = (session.currency ?? '').toUpperCase()
  // A finished page isn't enough, as some payment methods settle later. A session that needed no
  // payment passes, and brings 0 if it has no total.
  if (session.status !== 'complete' || session.payment_status === 'unpaid') return null
  // Where a currency has 100 units, an `amount_total` of 1999 is recorded as 19.99.
  return {
    paid: (session.amount_total ?? 0) / stripeUnits(currency),
    currency,
    receipt: session.payment_intent,
    channel: 'card',
  }
}

/** "complete" once a session is paid, not merely once the customer has finished its page. */
export async function checkSession(store: PayingStore, id: string): Promise<string> {
  const session = await callStripe(store, `/${id}`)
  if (session.status !== 'complete') return session.status ?? 'open'
  const money = moneyOf(session)
  // A session that is complete but unpaid, or paid with too little, answers "open", which `check`
  // reports as pending.
  return money && (await recordPayment(store, 'stripe', session.id, money)) ? 'complete' : 'open'
}

/** Stripe refuses this for a session that is over already. */
export const expireSession = (store: PayingStore, id: string) =>
  callStripe(store, `/${id}/expire`, {}).catch((error: unknown) => {
    // A lasting refusal is swallowed, and the result is then undefined. A temporary failure is
    // thrown, because the session may still be open for payment.
    if (!(error instanceof ProviderError) || error.isTemporary) throw error
  })

export const stripe: PaymentPages = {
  async open(store, { email, metadata, ...request }) {
    const notes = typeof metadata === 'object' && metadata ? metadata : {}
    // `request` serves twice, as the charge and as the pages to return to. The reference follows
    // the notes, so metadata from the request can't override it.
    return openSession(store, request, request, email, { ...notes, reference: request.reference })
  },
  async check(store, id) {
    const status = await checkSession(store, id)
    if (status === 'complete') return { state: 'paid', provider: 'stripe', reference: id, channel: 'card' }
    return status === 'expired'
      ? { state: 'refused', message: 'Payment session expired. Please try again.' }
      : { state: 'pending' }
  },
  close: expireSession,
}

const TOLERATED_SECONDS = 300

/** Refuses an event that wasn't signed, and recently, with the endpoint's secret. */
export function requireStripeSignature({ request, text }: EdgeCall, secret: string): void {
  // A header "t=1700000000,v1=ab" becomes the pairs ["t", "1700000000"] and ["v1", "ab"]. There
  // may be several v1 signatures, and one match is enough.
  const parts = (request.headers.get('stripe-signature') ?? '').split(',').map((part) => part.split('='))
  const sentAt = parts.find(([name]) => name === 't')?.[1] ?? ''
  // The signature covers the time and the body exactly as it arrived; JSON that was parsed and
  // written again could differ and fail.
  const expectedSignature = signatureOf(`${sentAt}.${text}`, secret)
  // Without a header the time is an empty string, which counts as 0 and is far too old. A time
  // that is no number gives NaN, and that comparison is false too.
  const isGenuine =
    Math.abs(Date.now() / 1000 - Number(sentAt)) < TOLERATED_SECONDS &&
    parts.some(([name, value]) => name === 'v1' && isSame(value, expectedSignature))
  if (!isGenuine) throw new HttpError('bad_signature', 'The signature of this event is wrong.', 401)
}
