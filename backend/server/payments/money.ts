import { HttpError } from '../edge-function.ts'
import { isUuid } from '../uuid.ts'
import type { PayingStore } from './store.ts'

/** Currencies that Stripe counts in whole units, and those that it counts in thousandths. */
const WHOLE = new Set('BIF CLP DJF GNF JPY KMF KRW MGA PYG RWF VND VUV XAF XOF XPF'.split(' '))
const THOUSANDTHS = new Set('BHD JOD KWD OMR TND'.split(' '))

export const stripeUnits = (currency: string): number =>
  WHOLE.has(currency) ? 1 : THOUSANDTHS.has(currency) ? 1000 : 100

export const PAYPAL_WHOLE = new Set(['HUF', 'JPY', 'TWD'])

/** Rounded up to what can be charged, so that it covers the sale: some currencies have no cents, whoever charges them. */
function chargeable(amount: number, currency: string): number {
  const isWhole = WHOLE.has(currency) || PAYPAL_WHOLE.has(currency) || ['ISK', 'UGX'].includes(currency)
  const units = isWhole ? 1 : 100
  return Math.ceil(Number((amount * units).toPrecision(12))) / units
}

export interface Charge {
  /** In the store's currency. */
  amount: number
  /** The same in the currency that the provider charges. */
  charged: number
  currency: string
}

/** The amount that a till asks for, in the provider's currency where that is another than the store's. */
export async function chargeOf(
  store: PayingStore,
  amount: unknown,
  providerCurrency: string | null = null,
): Promise<Charge> {
  if (typeof amount !== 'number' || !Number.isFinite(amount) || amount <= 0) {
    throw new HttpError('invalid_amount', 'The amount to pay must be above 0.')
  }
  const currency = providerCurrency?.toUpperCase() ?? store.currency
  if (currency === store.currency) return { amount, charged: chargeable(amount, currency), currency }
  const rates = await store.backend.database.query<{ code: string; rate: number }>(
    `select upper(currency_code) as code, exchange_rate::float8 as rate from store_currencies
     where store_id = $1 and upper(currency_code) in ($2, $3) and exchange_rate > 0`,
    [store.id, currency, store.currency],
  )
  const rateOf = (code: string) => rates.find((one) => one.code === code)?.rate
  const [from, to] = [rateOf(store.currency), rateOf(currency)]
  if (!from || !to) {
    throw new HttpError(
      'no_exchange_rate',
      `This store has no exchange rate from ${store.currency} to ${currency}, in which its payments are charged.`,
    )
  }
  return { amount, charged: chargeable((amount / from) * to, currency), currency }
}

export interface PaymentRequest extends Charge {
  /** The till's own id for the payment, if it has made one. */
  id?: unknown
  provider: string
  /** What the provider calls the request; null until it has been asked. */
  reference: string | null
  /** The till's idempotency key for the sale. */
  checkoutKey: unknown
  phone?: string
}

interface RecordedRequest {
  id: string
  /** The provider's name for it, once that has answered. */
  reference: string
  /** Ours. */
  askedAs: string | null
  isNew: boolean
}

/**
 * Records a payment that the till requests from a provider. Only a requested payment can pay a sale. With `once`, before
 * the provider is asked, the same request is returned while the customer may still pay the first.
 */
export async function recordPaymentRequest(
  store: PayingStore,
  { id, provider, reference, amount, charged, currency, checkoutKey, phone }: PaymentRequest,
  once = false,
): Promise<RecordedRequest> {
  const [request] = await store.backend.database.query<RecordedRequest>(
    'select (request).id, (request).reference, (request).asked_as as "askedAs", is_new as "isNew" from app.ask_payment($1, $2, $3, $4, $5, $6, $7, $8, $9, $10)',
    [
      isUuid(id) ? id : crypto.randomUUID(),
      store.id,
      provider,
      reference,
      amount,
      charged,
      currency,
      isUuid(checkoutKey) ? checkoutKey : null,
      phone ?? null,
      once,
    ],
  )
  if (!request) throw new Error('The payment request was not recorded.')
  return request
}

export async function isRequested(store: PayingStore, provider: string, reference: string): Promise<boolean> {
  const [payment] = await store.backend.database.query<{ id: string | null }>(
    'select app.payment_named($1, $2, $3) as id',
    [store.id, provider, reference],
  )
  return Boolean(payment?.id)
}

/** The provider has answered a request that was recorded before: with its own reference, or a refusal. */
export async function recordAnswer(
  store: PayingStore,
  id: string,
  { reference = null, refusal = null }: { reference?: string | null; refusal?: string | null },
): Promise<void> {
  await store.backend.database.query(
    `update app.payments set reference = coalesce($2, reference), refusal = coalesce($3, refusal)
     where id = $1 and (paid_at is null or $3::text is null)`,
    [id, reference, refusal],
  )
}

interface Money {
  /** In the currency that was charged; the requested amount if the provider doesn't report one. */
  paid?: number
  currency?: string
  /** The provider's reference for the payment. */
  receipt?: string | null
  /** How the customer paid there. */
  channel?: string | null
}

/** What a till calls the payments that it asks for. */
const isTillReference = (reference: unknown) => typeof reference === 'string' && reference.startsWith('pos-')

/** Records a payment that the provider reports by itself. `askedAs` is our own name for it. */
export async function recordReport(
  store: PayingStore,
  provider: string,
  reference: string,
  askedAs: unknown,
  money: Money & Required<Pick<Money, 'paid' | 'currency'>>,
): Promise<void> {
  // The merchant's account has other payments, too.
  if (isTillReference(askedAs) && money.paid > 0)
    await store.backend.database.query('select app.readmit_payment($1, $2, $3, $4, $5)', [
      store.id,
      provider,
      reference,
      money.paid,
      money.currency,
    ])
  await recordPayment(store, provider, reference, money)
}

/** Records that a payment has arrived. False if it is less than requested, or wasn't requested. */
export async function recordPayment(
  store: PayingStore,
  provider: string,
  reference: string,
  { paid, currency, receipt, channel }: Money,
): Promise<boolean> {
  if (paid !== undefined && !(paid > 0)) return false
  const [payment] = await store.backend.database.query<{ isEnough: boolean }>(
    'select app.record_payment($1, $2, $3, $4, $5, $6, $7) as "isEnough"',
    [store.id, provider, reference, paid ?? null, currency ?? null, receipt ?? null, channel ?? null],
  )
  return payment?.isEnough === true
}
