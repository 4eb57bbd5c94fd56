import { setStoreContext } from '@/foundation/backend/backend-client'
import { type EdgeCallOptions, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { CurrencyDescriptor } from '@/foundation/money/money'

async function call<Answer>(
  name: string,
  body: Record<string, unknown> & { storeId: string },
  options: EdgeCallOptions = {},
): Promise<Partial<Answer>> {
  await setStoreContext(body.storeId)
  return (await invokeEdgeFunction<Partial<Answer> | null>(name, body, options)) ?? {}
}

export const paystackPosClient = {
  async initialize(storeId: string, amount: number, email: string, reference: string, checkoutKey: string) {
    const genericMessage = 'Failed to initialize Paystack transaction'
    const answer = await call<{ authorizationUrl: string; reference: string; currency: string }>(
      'paystack-pos',
      { action: 'initialize', storeId, amount, email, reference, checkoutKey },
      { genericMessage },
    )
    if (!answer.authorizationUrl) throw new Error(genericMessage)
    return {
      authorizationUrl: answer.authorizationUrl,
      reference: answer.reference ?? reference,
      currency: answer.currency,
    }
  },

  async verify(storeId: string, reference: string) {
    const answer = await call<{ status: string; channel: string }>(
      'paystack-pos',
      { action: 'verify', storeId, reference },
      { genericMessage: 'Failed to verify Paystack transaction' },
    )
    return { status: answer.status ?? 'pending', channel: answer.channel ?? null }
  },
}

export const paypalPosClient = {
  async create(storeId: string, amount: number, reference: string, checkoutKey: string) {
    const genericMessage = 'Failed to create PayPal order'
    const answer = await call<{ id: string; approveUrl: string; currency: string }>(
      'paypal-pos',
      { action: 'create', storeId, amount, reference, checkoutKey },
      { genericMessage },
    )
    if (!answer.id) throw new Error(genericMessage)
    return { id: answer.id, approveUrl: answer.approveUrl ?? null, currency: answer.currency }
  },

  async status(storeId: string, orderId: string): Promise<string> {
    const answer = await call<{ status: string }>(
      'paypal-pos',
      { action: 'status', storeId, orderId },
      { genericMessage: 'Failed to read PayPal order' },
    )
    return answer.status ?? 'CREATED'
  },

  async capture(storeId: string, orderId: string) {
    const answer = await call<{ status: string; captureId: string }>(
      'paypal-pos',
      { action: 'capture', storeId, orderId },
      { genericMessage: 'Failed to capture PayPal order' },
    )
    return { status: answer.status, captureId: answer.captureId ?? null }
  },
}

interface ProviderAnswer {
  resolved: boolean
  output: {
    redirect_url?: string | null
    reference?: string
    status?: string
    unsupported_provider?: boolean
  } | null
}

export const customProviderPosClient = {
  async initialize(
    storeId: string,
    provider: string,
    amount: number,
    email: string,
    reference: string,
    currency: CurrencyDescriptor,
    checkoutKey: string,
  ) {
    const { resolved, output } = await call<ProviderAnswer>(
      'custom-provider-pos',
      { action: 'initialize', storeId, provider, amount, email, reference, currency, checkoutKey },
      { genericMessage: 'Failed to initialize payment provider' },
    )
    if (resolved === false || output?.unsupported_provider) {
      throw new Error('This payment provider is not available')
    }
    return {
      redirectUrl: output?.redirect_url || null,
      reference: output?.reference || reference,
      status: output?.status ?? 'pending',
    }
  },

  async status(storeId: string, provider: string, reference: string) {
    const { output } = await call<ProviderAnswer>(
      'custom-provider-pos',
      { action: 'status', storeId, provider, reference },
      { genericMessage: 'Failed to check payment status' },
    )
    return { status: output?.status ?? 'pending' }
  },
}

export const stripePosClient = {
  async create(storeId: string, amount: number, email: string, customerId: string, checkoutKey: string) {
    const genericMessage = 'Failed to create Stripe checkout session'
    const { origin } = globalThis.location
    const answer = await call<{ url: string; sessionId: string; reference: string }>(
      'create-stripe-checkout-session',
      {
        storeId,
        email,
        amount,
        checkoutKey,
        metadata: { sale_amount: amount, customer_id: customerId === 'walkin' ? 'walk-in' : customerId },
        successUrl: `${origin}/payment-success`,
        cancelUrl: `${origin}/payment-cancelled`,
      },
      { genericMessage },
    )
    if (!answer.url || !answer.sessionId) throw new Error(genericMessage)
    return { url: answer.url, sessionId: answer.sessionId, reference: answer.reference ?? answer.sessionId }
  },

  async status(storeId: string, sessionId: string): Promise<string> {
    const answer = await call<{ status: string }>(
      'check-stripe-session',
      { sessionId, storeId },
      { skipLog: true },
    )
    return answer.status ?? 'open'
  },

  /** Closes the payment page. */
  expire: (storeId: string, sessionId: string) =>
    call('check-stripe-session', { sessionId, storeId, expire: true }, { skipLog: true }),
}
