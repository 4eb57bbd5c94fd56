import { HttpError } from '../edge-function.ts'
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

/** Records a payment that the till requests from a provider. Only a requested payment can pay a sale. */
export async function recordPaymentRequest(
  store: PayingStore,
  provider: string,
  reference: string,
  { amount, charged, currency }: Charge,
  requestKey: string | null = null,
): Promise<void> {
  await store.backend.database.query(
    `insert into app.payments (store_id, provider, reference, amount, charged, currency, request_key)
     values ($1, $2, $3, $4, $5, $6, $7)`,
    [store.id, provider, reference, amount, charged, currency, requestKey],
  )
}

interface Money {
  /** In the currency that was charged; the requested amount if the provider doesn't report one. */
  paid?: number
  currency?: string
  /** The provider's reference for the payment. */
  receipt?: string | null
}

/** Records that a payment has arrived. False if it is less than requested, or wasn't requested. */
export async function recordPayment(
  store: PayingStore,
  provider: string,
  reference: string,
  { paid, currency, receipt }: Money,
): Promise<boolean> {
  if (paid !== undefined && !(paid > 0)) return false
  const [known] = await store.backend.database.query(
    `update app.payments set paid_at = coalesce(paid_at, now()), receipt = coalesce($4, receipt)
     where store_id = $1 and provider = $2 and reference = $3
       and charged <= coalesce($5, charged) and currency = coalesce($6, currency) returning reference`,
    [store.id, provider, reference, receipt ?? null, paid ?? null, currency?.toUpperCase() ?? null],
  )
  return known !== undefined
}
