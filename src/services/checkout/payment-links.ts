import type { CurrencyDescriptor } from '@/foundation/money'
import { settings } from '@/foundation/settings'
import {
  customProviderPosClient,
  paypalPosClient,
  paystackPosClient,
  stripePosClient,
} from '@/services/checkout/payment-clients'
import type { Confirmation } from '@/services/checkout/tenders'

/** How far a payment has come; a refused one says so in words for the cashier. */
export type PaymentOutcome =
  { state: 'pending' } | ({ state: 'paid' } & Confirmation) | { state: 'refused'; message: string }

export interface PaymentLink {
  /** What the customer opens; null where the payment needs no page. */
  url: string | null
  /** Asks the provider once. A failed question throws and changes nothing. */
  check(): Promise<PaymentOutcome>
  /** After so many questions without an answer the payment is given up; null for a link that ends by itself. */
  patience: number | null
}

export interface PaymentLinkRequest {
  storeId: string
  method: string
  amount: number
  email: string
  /** The customer's id or "walkin". */
  customerId: string
  currency: CurrencyDescriptor
}

export const PAYMENT_POLL_MS = 3000
export const PAYMENT_TIMED_OUT = 'Payment timed out. Please try again.'
const PATIENCE = 200

const PENDING: PaymentOutcome = { state: 'pending' }
const refused = (message: string): PaymentOutcome => ({ state: 'refused', message })

/** "pos-paystack-1700000000000-x1y2z3": every payment asked for has one of its own. */
export function paymentReference(method: string, now = Date.now()): string {
  const random = crypto.getRandomValues(new Uint32Array(6))
  return `pos-${method}-${now}-${[...random].map((one) => (one % 36).toString(36)).join('')}`
}

/** Where the provider sends its receipt: the customer's own address counts before one typed at the till. */
export const paymentEmail = (customerEmail: string | null | undefined, typed: string): string =>
  customerEmail || typed.trim() || settings.walkInEmail

const PAID = ['paid', 'success', 'succeeded', 'completed', 'complete']
const FAILED = ['failed', 'cancelled', 'canceled', 'voided', 'reversed']

export const isPaidStatus = (status: string) => PAID.includes(status.toLowerCase())
export const isFailedStatus = (status: string) => FAILED.includes(status.toLowerCase())

async function openPaystack(request: PaymentLinkRequest): Promise<PaymentLink> {
  const { storeId, amount, email } = request
  const payment = await paystackPosClient.initialize(storeId, amount, email, paymentReference('paystack'))
  return {
    url: payment.authorizationUrl,
    patience: PATIENCE,
    async check() {
      const { status, channel } = await paystackPosClient.verify(storeId, payment.reference)
      if (status === 'success') {
        return { state: 'paid', provider: 'paystack', reference: payment.reference, channel }
      }
      return ['failed', 'reversed'].includes(status)
        ? refused('Paystack payment was not completed.')
        : PENDING
    },
  }
}

async function openPaypal({ storeId, amount }: PaymentLinkRequest): Promise<PaymentLink> {
  const order = await paypalPosClient.create(storeId, amount, paymentReference('paypal'))
  if (!order.approveUrl) throw new Error('PayPal did not return an approval link')
  return {
    url: order.approveUrl,
    patience: PATIENCE,
    async check() {
      const status = await paypalPosClient.status(storeId, order.id)
      if (status === 'VOIDED') return refused('PayPal payment was cancelled.')
      if (status !== 'APPROVED' && status !== 'COMPLETED') return PENDING
      const capture = await paypalPosClient.capture(storeId, order.id)
      return capture.status === 'COMPLETED'
        ? { state: 'paid', provider: 'paypal', reference: capture.captureId }
        : refused('PayPal capture failed.')
    },
  }
}

async function openStripe(request: PaymentLinkRequest): Promise<PaymentLink> {
  const { storeId, amount, email, customerId } = request
  const session = await stripePosClient.create(storeId, amount, email, customerId)
  return {
    url: session.url,
    patience: null,
    async check() {
      const status = await stripePosClient.status(storeId, session.sessionId)
      if (status === 'complete') {
        return { state: 'paid', provider: 'stripe', reference: session.reference, channel: 'card' }
      }
      return status === 'expired' ? refused('Payment session expired. Please try again.') : PENDING
    },
  }
}

async function openCustom(request: PaymentLinkRequest): Promise<PaymentLink> {
  const { storeId, method, amount, email, currency } = request
  const payment = await customProviderPosClient.initialize(
    storeId,
    method,
    amount,
    email,
    paymentReference(method),
    currency,
  )
  const paid: PaymentOutcome = { state: 'paid', provider: method, reference: payment.reference }
  if (!payment.redirectUrl && !isPaidStatus(payment.status)) {
    throw new Error('This payment provider did not return a way to complete the payment.')
  }
  return {
    url: payment.redirectUrl,
    patience: PATIENCE,
    async check() {
      if (!payment.redirectUrl) return paid
      const { status } = await customProviderPosClient.status(storeId, method, payment.reference)
      if (isPaidStatus(status)) return paid
      return isFailedStatus(status) ? refused('Payment was not completed.') : PENDING
    },
  }
}

/** Asks the provider of a payment-link tender for a link; any other method is a merchant's own provider. */
export function openPaymentLink(request: PaymentLinkRequest): Promise<PaymentLink> {
  switch (request.method) {
    case 'paystack':
      return openPaystack(request)
    case 'paypal':
      return openPaypal(request)
    case 'stripe':
      return openStripe(request)
    default:
      return openCustom(request)
  }
}
