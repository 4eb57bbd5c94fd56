import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { callExtension, selectedExtension } from '../server/extensions/providers.ts'
import { chargeOf, recordPayment, recordPaymentRequest } from '../server/payments/money.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

interface Output {
  redirect_url?: string | null
  reference?: string
  status?: string
  /** The amount received, if the provider reports it. */
  amount?: number
  unsupported_provider?: boolean
}

const PAID = ['paid', 'success', 'succeeded', 'completed', 'complete']

/** Takes payments at the till through the payment provider that the merchant has built. */
const customProvider: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { action, provider, amount, email, currency } = call.body
  const reference = String(call.body.reference ?? '')
  if (typeof provider !== 'string' || !reference || (action !== 'initialize' && action !== 'status')) {
    throw new HttpError('invalid_request', 'The payment needs a provider, an action and a reference.')
  }
  const extension = await selectedExtension(call.backend, store.id, 'PaymentProvider')
  if (extension?.provider !== provider) return { resolved: false, output: null }

  const charge = action === 'initialize' ? await chargeOf(store, amount) : null
  const output = await callExtension<Output>(call.backend, extension, {
    type: `payment.${action}`,
    store_id: store.id,
    data: { reference, ...(charge && { amount: charge.amount, email, currency }) },
  })
  if (!output)
    throw new HttpError('provider_refused', `${extension.name} sent an answer that can't be read.`, 502)
  const named = output.reference || reference
  if (charge) await recordPaymentRequest(store, provider, named, charge)
  const isShort =
    PAID.includes((output.status ?? '').toLowerCase()) &&
    !(await recordPayment(store, provider, named, { paid: output.amount }))
  return { resolved: true, output: { ...output, reference: named, ...(isShort && { status: 'failed' }) } }
}

export default customProvider
