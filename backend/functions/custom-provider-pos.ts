import { isLinkMethod } from '../../src/services/payments/payment-methods.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { isRecord } from '../server/json.ts'
import { askCustomProvider, isPaid, recordOutput } from '../server/payments/custom-provider.ts'
import { chargeOf, recordAnswer, recordPaymentRequest } from '../server/payments/money.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { ProviderError } from '../server/providers/provider-error.ts'

/** Two payments of a store can't have one reference. */
const isTaken = (error: unknown) => Object(error).code === '23505'

/**
 * The providers whose payments the backend looks up itself. Under one of these names, any payment that the store's account
 * there has ever received would pay a sale, whatever it was for.
 */
const isBuiltIn = (provider: string) => provider === 'mpesa_api' || isLinkMethod(provider)

/** Takes payments at the till through the payment provider that the merchant has built. */
const customProvider: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, provider, amount, email, currency, checkoutKey } = call.body
  const reference = String(call.body.reference ?? '')
  if (typeof provider !== 'string' || !reference || (action !== 'initialize' && action !== 'status')) {
    throw new HttpError('invalid_request', 'The payment needs a provider, an action and a reference.')
  }
  if (isBuiltIn(provider)) return { resolved: false, output: null }
  if (action === 'status') {
    const output = await askCustomProvider(store, provider, action, { reference })
    return {
      resolved: output !== null,
      output: output && (await recordOutput(store, provider, reference, output)),
    }
  }

  const charge = await chargeOf(store, amount)
  // Never the one that the request names: the provider may have been paid under that for something else.
  const newReference = `pos-${provider}-${Date.now()}-${crypto.randomUUID().slice(0, 8)}`
  // It may take the money at once, and its answer may be lost.
  const request = await recordPaymentRequest(
    store,
    { provider, reference: newReference, ...charge, checkoutKey },
    true,
  )
  const askedAs = request.askedAs ?? request.reference
  const earlier = request.isNew
    ? null
    : await askCustomProvider(store, provider, 'status', { reference: request.reference })
  const output =
    earlier && isPaid(earlier)
      ? earlier
      : await askCustomProvider(store, provider, action, {
          reference: askedAs,
          amount: charge.amount,
          email,
          // The till's request must not change what the amount is worth.
          currency: { ...(isRecord(currency) && currency), code: store.currency },
        })
  if (!output) return { resolved: false, output }
  const paymentReference = String(output.reference || request.reference)
  const isFurtherPage = request.reference !== askedAs && request.reference !== paymentReference
  const recorded = isFurtherPage
    ? // The customer may still pay on the first page, so both are followed.
      recordPaymentRequest(store, { provider, reference: paymentReference, ...charge, checkoutKey })
    : recordAnswer(store, request.id, { reference: paymentReference })
  await recorded.catch(async (error: unknown) => {
    if (!isTaken(error)) throw error
    // Money that comes under it could pay both sales.
    const refusal = `The payment provider gave this payment the reference of an earlier one, ${paymentReference}. Each payment needs its own.`
    if (!isFurtherPage) await recordAnswer(store, request.id, { refusal })
    throw new ProviderError('provider_refused', refusal)
  })
  return { resolved: true, output: await recordOutput(store, provider, paymentReference, output) }
}

export default customProvider
