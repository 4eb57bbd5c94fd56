/*
 * Takes payments through Paystack: it starts a transaction under our own reference and later asks
 * what became of it. Both steps go through `askPaystack`, which reads the store's secret key for
 * each request and unwraps the answer's `data`. `open` returns that reference as the payment's id,
 * so `check` can verify by it without storing another name. A successful payment is recorded
 * before `check` reports any state.
 */
import type { PaystackPaths } from '@alexasomba/paystack-node'
import { recordPayment } from './money.ts'
import type { PaymentPages } from './payment-account.ts'
import type { PayingStore } from './store.ts'

// Types generated from Paystack's OpenAPI description. The package's client is not used.

type Json<Message> = Message extends { content: { 'application/json': infer Body } } ? Body : never
type Initialize = PaystackPaths['/transaction/initialize']['post']
type Verify = PaystackPaths['/transaction/verify/{reference}']['get']

export type InitializeRequest = Json<Initialize['requestBody']>
export type InitializeResponse = Json<Initialize['responses'][200]>
export type VerifiedTransaction = Json<Verify['responses'][200]>['data']
export type RefundList = Json<PaystackPaths['/refund']['get']['responses'][200]>

async function askPaystack<Data>(store: PayingStore, path: string, json?: object): Promise<Data> {
  const bearer = await store.credential('paystack_secret_key')
  return (await store.ask<{ data: Data }>('paystack', path, { bearer, json })).data
}

/** Asks for a transaction's status, and records what was paid. "partial" if that is less than was asked for. */
export async function verifyPaystack(store: PayingStore, reference: string) {
  // The reference becomes part of the path, so a slash in it has to be escaped: "a/b" is sent as
  // "a%2Fb".
  const path = `/transaction/verify/${encodeURIComponent(reference)}`
  const { status, amount, currency, channel = null } = await askPaystack<VerifiedTransaction>(store, path)
  if (status !== 'success') return { status, channel }
  // Paystack counts in hundredths, so an amount of 1250 is recorded as 12.5.
  const isEnough = await recordPayment(store, 'paystack', reference, {
    paid: amount / 100,
    currency,
    channel,
  })
  return { status: isEnough ? 'success' : 'partial', channel }
}

export const paystack: PaymentPages = {
  async open(store, { reference, email, charged, currency }) {
    // Rounding is needed because 19.99 * 100 is 1998.9999999999998 in floating point, and the
    // amount must be the whole number 1999.
    const started = await askPaystack<InitializeResponse['data']>(store, '/transaction/initialize', {
      email,
      reference,
      amount: Math.round(charged * 100),
      currency,
      metadata: { store_id: store.id },
    } satisfies Partial<Record<keyof InitializeRequest, unknown>>)
    return { id: reference, url: started.authorization_url }
  },
  async check(store, reference) {
    const { status, channel } = await verifyPaystack(store, reference)
    if (status === 'success') return { state: 'paid', provider: 'paystack', reference, channel }
    if (status === 'partial') return { state: 'short' }
    // A status not named here counts as pending, so an unfamiliar one never ends a payment as
    // refused.
    return ['failed', 'reversed'].includes(status)
      ? { state: 'refused', message: 'Paystack payment was not completed.' }
      : { state: 'pending' }
  },
}
