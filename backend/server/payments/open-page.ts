import type { LinkMethod } from '../../../src/services/payments/payment-methods.ts'
import { PAYMENT_ACCOUNTS } from './directory.ts'
import { chargeOf, recordPaymentRequest } from './money.ts'
import type { PayingStore } from './store.ts'

/** Opens a provider's page for a payment of the till, and keeps in mind what was asked for there. */
export async function openPage(store: PayingStore, method: LinkMethod, body: Record<string, unknown>) {
  const { amount, checkoutKey, email, metadata, successUrl, cancelUrl } = body
  const reference = String(body.reference || crypto.randomUUID())
  const charge = await chargeOf(store, amount, store.setting(`${method}_default_currency`))
  const request = { ...charge, reference, email, metadata, successUrl, cancelUrl }
  const page = await PAYMENT_ACCOUNTS[method].open(store, request)
  await recordPaymentRequest(store, { provider: method, reference: page.id, ...charge, checkoutKey })
  return { ...page, currency: charge.currency }
}
