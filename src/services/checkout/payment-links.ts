import type { CurrencyDescriptor } from '@/foundation/money/money'
import { settings } from '@/foundation/runtime/settings'
import {
  customProviderPosClient,
  paypalPosClient,
  paystackPosClient,
  stripePosClient,
} from '@/services/checkout/payment-clients'
import type { Confirmation } from '@/services/checkout/tenders'

/** A payment's stage; a declined one carries a message for the cashier, and a "short" one doesn't cover the sale. */
export type PaymentOutcome =
  | { state: 'pending' }
  | { state: 'short' }
  | ({ state: 'paid' } & Confirmation)
  | { state: 'refused'; message: string }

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

/** Asks the provider of a payment-link tender for a link; any other method is a merchant's own provider. */
export async function openPaymentLink(request: PaymentLinkRequest): Promise<AskedPayment> {
  const { storeId, checkoutKey, method, amount, email } = request
  const reference = paymentReference(method)
  switch (method) {
    case 'paystack': {
      const payment = await paystackPosClient.initialize(storeId, amount, email, reference, checkoutKey)
      return { method, id: payment.reference, url: payment.authorizationUrl }
    }
    case 'paypal': {
      const order = await paypalPosClient.create(storeId, amount, reference, checkoutKey)
      if (!order.approveUrl) throw new Error('PayPal did not return an approval link')
      return { method, id: order.id, url: order.approveUrl }
    }
    case 'stripe': {
      const session = await stripePosClient.create(storeId, amount, email, request.customerId, checkoutKey)
      return { method, id: session.sessionId, reference: session.reference, url: session.url }
    }
    default: {
      const payment = await customProviderPosClient.initialize(
        storeId,
        method,
        amount,
        email,
        reference,
        request.currency,
        checkoutKey,
      )
      const url = payment.redirectUrl
      if (!url && !isPaidStatus(payment.status)) {
        throw new Error('This payment provider did not return a way to complete the payment.')
      }
      return { method, id: payment.reference, url, isPaid: !url }
    }
  }
}

async function checkPaypal(storeId: string, orderId: string, isWanted: boolean): Promise<PaymentOutcome> {
  const status = await paypalPosClient.status(storeId, orderId)
  if (status === 'VOIDED') return refused('PayPal payment was cancelled.')
  // An approved order is no money until it is captured.
  if (status !== 'COMPLETED' && !(status === 'APPROVED' && isWanted)) return PENDING
  const capture = await paypalPosClient.capture(storeId, orderId)
  return capture.status === 'COMPLETED'
    ? { state: 'paid', provider: 'paypal', reference: capture.captureId }
    : refused('PayPal capture failed.')
}

/**
 * Polls the provider once; a failed request throws and changes nothing. An abandoned payment
 * is never captured.
 */
export async function checkPaymentLink(
  storeId: string,
  { method, id, reference = id, isPaid }: AskedPayment,
  isWanted = true,
): Promise<PaymentOutcome> {
  const paid = { state: 'paid', provider: method, reference } as const
  if (isPaid) return paid
  switch (method) {
    case 'paystack': {
      const { status, channel } = await paystackPosClient.verify(storeId, id)
      if (status === 'success') return { ...paid, channel }
      if (status === 'partial') return SHORT
      return ['failed', 'reversed'].includes(status)
        ? refused('Paystack payment was not completed.')
        : PENDING
    }
    case 'paypal':
      return checkPaypal(storeId, id, isWanted)
    case 'stripe': {
      const status = await stripePosClient.status(storeId, id)
      if (status === 'complete') return { ...paid, channel: 'card' }
      return status === 'expired' ? refused('Payment session expired. Please try again.') : PENDING
    }
    default: {
      const { status } = await customProviderPosClient.status(storeId, method, id)
      if (isPaidStatus(status)) return paid
      if (status === 'partial') return SHORT
      return isFailedStatus(status) ? refused('Payment was not completed.') : PENDING
    }
  }
}
