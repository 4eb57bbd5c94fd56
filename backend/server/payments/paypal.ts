import type { CreateOrderRequestBody, OrderResponseBody } from '@paypal/paypal-js'
import { ProviderError } from '../providers/provider-error.ts'
import { recordPayment } from './money.ts'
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
  if (status !== 'COMPLETED' || capture?.status !== 'COMPLETED') {
    return { status: capture?.status ?? status, captureId: capture?.id ?? null }
  }
  const isEnough = await recordPayment(store, 'paypal', id, {
    paid: Number(capture.amount?.value),
    currency: capture.amount?.currency_code,
    receipt: capture.id,
  })
  return { status: isEnough ? 'COMPLETED' : 'DECLINED', captureId: capture.id }
}
