import { setStoreContext } from '@/foundation/backend/backend-client'
import { type EdgeCallOptions, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { CurrencyDescriptor } from '@/foundation/money/money'

export async function callTill<Answer>(
  name: string,
  body: Record<string, unknown> & { storeId: string },
  options: EdgeCallOptions = {},
): Promise<Answer | null> {
  await setStoreContext(body.storeId)
  return invokeEdgeFunction<Answer | null>(name, body, options)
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
    const answer = await callTill<ProviderAnswer>(
      'custom-provider-pos',
      { action: 'initialize', storeId, provider, amount, email, reference, currency, checkoutKey },
      { genericMessage: 'Failed to initialize payment provider' },
    )
    const output = answer?.output
    if (answer?.resolved === false || output?.unsupported_provider) {
      throw new Error('This payment provider is not available')
    }
    return {
      redirectUrl: output?.redirect_url || null,
      reference: output?.reference || reference,
      status: output?.status ?? 'pending',
    }
  },

  async status(storeId: string, provider: string, reference: string) {
    const answer = await callTill<ProviderAnswer>(
      'custom-provider-pos',
      { action: 'status', storeId, provider, reference },
      { genericMessage: 'Failed to check payment status' },
    )
    return { status: answer?.output?.status ?? 'pending' }
  },
}
