import type { CurrencyDescriptor } from '@/foundation/money/money'
import { settings } from '@/foundation/runtime/settings'
import { callTill, customProviderPosClient } from '@/services/checkout/payment-clients'
import type { Confirmation } from '@/services/checkout/tenders'
import { describePaymentMethod, isLinkMethod } from '@/services/payments/payment-methods'

/** A payment's stage; a declined one carries a message for the cashier, and a "short" one doesn't cover the sale. */
export type PaymentOutcome =
  | { state: 'pending' }
  | { state: 'short' }
  | ({ state: 'paid' } & Confirmation)
  /** `isHeld` if the customer has paid all the same, and nobody may ask them again yet. */
  | { state: 'refused'; message: string; isHeld?: boolean }

/** A payment requested from a provider. Serializable, so that polling survives a reload. */
export interface AskedPayment {
  method: string
  /** The id to poll the provider with. */
  id: string
  /** The reference stored on the sale, if it differs from the id. */
  reference?: string
  /** The payment URL; null if the payment needs no page. */
  url: string | null
  /** The provider took the money at once. */
  isPaid?: boolean
}

export interface PaymentLinkRequest {
  storeId: string
  checkoutKey: string
  method: string
  amount: number
  email: string
  /** The customer's id or "walkin". */
  customerId: string
  currency: CurrencyDescriptor
}

const PENDING: PaymentOutcome = { state: 'pending' }
const SHORT: PaymentOutcome = { state: 'short' }
const refused = (message: string): PaymentOutcome => ({ state: 'refused', message })

/** "pos-paystack-1700000000000-x1y2z3": every payment asked for has one of its own. */
export function paymentReference(method: string, now = Date.now()): string {
  const random = crypto.getRandomValues(new Uint32Array(6))
  return `pos-${method}-${now}-${[...random].map((one) => (one % 36).toString(36)).join('')}`
}

/** Where the provider sends its receipt: an address typed at the till counts before the customer's stored one. */
export const paymentEmail = (customerEmail: string | null | undefined, typed: string): string =>
  typed.trim() || customerEmail || settings.walkInEmail

const PAID = ['paid', 'success', 'succeeded', 'completed', 'complete']
const FAILED = ['failed', 'cancelled', 'canceled', 'voided', 'reversed']

export const isPaidStatus = (status: string) => PAID.includes(status.toLowerCase())
export const isFailedStatus = (status: string) => FAILED.includes(status.toLowerCase())

/** What a provider's payment page is to the till. */
interface PaymentLink {
  open(request: PaymentLinkRequest, reference: string): Promise<Omit<AskedPayment, 'method'>>
  /** An abandoned payment isn't wanted: it is never captured. */
  check(storeId: string, asked: AskedPayment, isWanted: boolean): Promise<PaymentOutcome>
  /** Closes the page, so that nobody pays there any more. */
  close?(storeId: string, asked: AskedPayment): Promise<unknown>
}

const paidBy = ({ method, id, reference = id }: AskedPayment) =>
  ({ state: 'paid', provider: method, reference }) as const

/** A provider with which the store has an account. */
const PROVIDER_LINK: PaymentLink = {
  async open({ storeId, checkoutKey, method, amount, email, customerId }, reference) {
    const { origin } = globalThis.location
    const genericMessage = describePaymentMethod(method)?.page?.failure
    const page = await callTill<{ id: string; url: string | null }>(
      'till-payment',
      {
        action: 'open',
        storeId,
        method,
        amount,
        email,
        reference,
        checkoutKey,
        metadata: { sale_amount: amount, customer_id: customerId === 'walkin' ? 'walk-in' : customerId },
        successUrl: `${origin}/payment-success`,
        cancelUrl: `${origin}/payment-cancelled`,
      },
      { genericMessage },
    )
    if (!page?.url) throw new Error(genericMessage)
    return { id: page.id, url: page.url }
  },
  async check(storeId, { method, id }, isWanted) {
    const body = { action: 'check', storeId, method, id, isWanted }
    return (await callTill<PaymentOutcome>('till-payment', body, { skipLog: true })) ?? PENDING
  },
  close: (storeId, { method, id }) =>
    callTill('till-payment', { action: 'close', storeId, method, id }, { skipLog: true }),
}

/** A merchant's own provider. */
const CUSTOM_LINK: PaymentLink = {
  async open({ storeId, checkoutKey, method, amount, email, currency }, reference) {
    const payment = await customProviderPosClient.initialize(
      storeId,
      method,
      amount,
      email,
      reference,
      currency,
      checkoutKey,
    )
    const url = payment.redirectUrl
    if (!url && !isPaidStatus(payment.status)) {
      throw new Error('This payment provider did not return a way to complete the payment.')
    }
    return { id: payment.reference, url, isPaid: !url }
  },
  async check(storeId, asked) {
    const { status } = await customProviderPosClient.status(storeId, asked.method, asked.id)
    if (isPaidStatus(status)) return paidBy(asked)
    if (status === 'partial') return SHORT
    return isFailedStatus(status) ? refused('Payment was not completed.') : PENDING
  },
}

const linkOf = (method: string): PaymentLink => (isLinkMethod(method) ? PROVIDER_LINK : CUSTOM_LINK)

/** Asks the provider of a payment-link tender for a link; any other method is a merchant's own provider. */
export async function openPaymentLink(request: PaymentLinkRequest): Promise<AskedPayment> {
  const { method } = request
  return { method, ...(await linkOf(method).open(request, paymentReference(method))) }
}

/**
 * Polls the provider once; a failed request throws and changes nothing. An abandoned payment
 * is never captured.
 */
export const checkPaymentLink = async (
  storeId: string,
  asked: AskedPayment,
  isWanted = true,
): Promise<PaymentOutcome> =>
  asked.isPaid ? paidBy(asked) : linkOf(asked.method).check(storeId, asked, isWanted)

/** Closes the provider's page, if it has one that can be closed. */
export const closePaymentLink = async (storeId: string, asked: AskedPayment) =>
  linkOf(asked.method).close?.(storeId, asked)
