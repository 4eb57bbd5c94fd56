import type { CreateOrderRequestBody, OrderResponseBody } from '@paypal/paypal-js'
import { hasProviderStatus, ProviderError } from '../providers/provider-error.ts'
import { PAYPAL_WHOLE, recordPayment } from './money.ts'
import type { PaymentPages } from './payment-account.ts'
import type { PayingStore } from './store.ts'

type Order = OrderResponseBody & { id: string }

/** Signs in to the store's PayPal account, and returns a function that asks about its orders. */
export async function connectPaypal(store: PayingStore) {
  const { access_token } = await store.ask<{ access_token: string }>('paypal', '/v1/oauth2/token', {
    basic: [await store.credential('paypal_client_id'), await store.credential('paypal_secret')],
    form: { grant_type: 'client_credentials' },
  })
  return async (
    path: string,
    json?: CreateOrderRequestBody | Record<string, never>,
    requestId?: string,
  ): Promise<Order> => {
    const order = await store.ask<OrderResponseBody | null>('paypal', `/v2/checkout/orders${path}`, {
      bearer: access_token,
      json,
      headers: {
        // Without it a capture answers only id, status and links, and not what was paid.
        prefer: 'return=representation',
        ...(requestId && { 'paypal-request-id': requestId }),
      },
    })
    if (!order?.id) throw new ProviderError('provider_refused', 'PayPal answered without an order.')
    return { ...order, id: order.id }
  }
}

/** Records the money that an order has brought. An approved order is none until it is captured. */
export async function recordCapture(store: PayingStore, { id, status, purchase_units }: Order) {
  const capture = purchase_units?.[0]?.payments?.captures?.[0]
  const captureId = capture?.id ?? null
  if (status !== 'COMPLETED' || capture?.status !== 'COMPLETED') {
    return { status: capture?.status ?? status, captureId }
  }
  const isEnough = await recordPayment(store, 'paypal', id, {
    paid: Number(capture.amount?.value),
    currency: capture.amount?.currency_code,
    receipt: capture.id,
  })
  return { status: isEnough ? 'COMPLETED' : 'DECLINED', captureId }
}

/** Takes what the customer has approved. Asked twice, an order that is paid answers its payment again. */
export async function captureOrder(store: PayingStore, id: string) {
  const ask = await connectPaypal(store)
  const present = await ask(`/${id}`)
  return recordCapture(store, present.status === 'COMPLETED' ? present : await ask(`/${id}/capture`, {}, id))
}

/** The customer has been charged, so nobody may take this for a payment that failed. */
const HELD =
  'The customer has paid, but PayPal holds the money for review. Accept it in the PayPal account and ask for the payment again: the sale is completed with it then. Refund it there before the customer pays in another way.'

/** The customer's bank may refuse what they have approved; they can only try again with a new order. */
function asDeclined(error: unknown): { state: 'refused'; message: string } {
  // Another poll has taken the money meanwhile, and the next one finds it.
  const isTaken = error instanceof ProviderError && /ALREADY_CAPTURED/.test(JSON.stringify(error.answer))
  if (isTaken || !hasProviderStatus(error, 422)) throw error
  return { state: 'refused', message: error.message }
}

export const paypal: PaymentPages = {
  async open(store, { reference, charged, currency }) {
    const ask = await connectPaypal(store)
    const site = store.backend.settings.publicUrl
    const value = charged.toFixed(PAYPAL_WHOLE.has(currency) ? 0 : 2)
    const order = await ask(
      '',
      {
        intent: 'CAPTURE',
        purchase_units: [{ custom_id: reference, amount: { currency_code: currency, value } }],
        application_context: {
          user_action: 'PAY_NOW',
          shipping_preference: 'NO_SHIPPING',
          // The customer has only approved the payment: the till takes it.
          return_url: `${site}/payment-success?approved`,
          cancel_url: `${site}/payment-cancelled`,
        },
      },
      reference,
    )
    const approval = order.links?.find(({ rel }) => rel === 'approve' || rel === 'payer-action')
    if (!approval?.href) {
      throw new ProviderError('provider_refused', 'PayPal did not return an approval link')
    }
    return { id: order.id, url: approval.href }
  },
  async check(store, id, isWanted) {
    const ask = await connectPaypal(store)
    const order = await ask(`/${id}`)
    if (order.status === 'VOIDED') return { state: 'refused', message: 'PayPal payment was cancelled.' }
    const isApproved = order.status === 'APPROVED' && isWanted
    if (order.status !== 'COMPLETED' && !isApproved) return { state: 'pending' }
    const taken = isApproved ? await ask(`/${id}/capture`, {}, id).catch(asDeclined) : order
    if ('state' in taken) return taken
    const capture = await recordCapture(store, taken)
    if (capture.status === 'COMPLETED')
      return { state: 'paid', provider: 'paypal', reference: capture.captureId }
    if (capture.status === 'PENDING') return { state: 'refused', message: HELD, isHeld: true }
    return { state: 'refused', message: 'PayPal capture failed.' }
  },
}
