import { type EdgeFunction, Refusal } from '../server/edge-function.ts'
import { callExtension, findExtension } from '../server/payments/extension.ts'
import { chargeOf, notePaid, noteRequest } from '../server/payments/money.ts'
import { storeOfCaller } from '../server/payments/store.ts'

const PAID = ['paid', 'success', 'succeeded', 'completed', 'complete']

/** Takes payments at the till through the payment provider that the merchant has built. */
const customProvider: EdgeFunction = async (call) => {
  const store = await storeOfCaller(call, 'create_sales')
  const { action, provider, amount, email, currency } = call.body
  const reference = String(call.body.reference ?? '')
  if (typeof provider !== 'string' || !reference || (action !== 'initialize' && action !== 'status')) {
    throw new Refusal('invalid_request', 'The payment needs a provider, an action and a reference.')
  }
  const extension = await findExtension(store, provider)
  if (!extension) return { resolved: false, output: null }

  const charge = action === 'initialize' ? await chargeOf(store, amount) : null
  const output = await callExtension(store, extension, {
    type: `payment.${action}`,
    data: { reference, ...(charge && { amount: charge.amount, email, currency }) },
  })
  const named = output.reference || reference
  if (charge) await noteRequest(store, provider, named, charge)
  if (PAID.includes((output.status ?? '').toLowerCase())) {
    await notePaid(store, provider, named, { paid: output.amount })
  }
  return { resolved: true, output: { ...output, reference: named } }
}

export default customProvider
