import { callExtension, selectedExtension } from '../extensions/providers.ts'
import { findPaymentProviders } from '../extensions/run-extension.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { recordPayment } from './money.ts'
import type { PayingStore } from './store.ts'

export interface CustomOutput {
  redirect_url?: string | null
  reference?: string
  status?: string
  /** The amount received, if the provider reports it. */
  amount?: number | null
  unsupported_provider?: boolean
}

const FAILED = ['failed', 'cancelled', 'canceled', 'voided', 'reversed']
const PAID = ['paid', 'success', 'succeeded', 'completed', 'complete']
export const isPaid = ({ status }: CustomOutput) => PAID.includes((status ?? '').toLowerCase())

/**
 * Asks the payment provider that the merchant has built; null if the store no longer uses it. After a payment that was
 * begun it is asked all the same: the customer may have paid while somebody chose another one, switched it off or left the
 * agency whose app it is.
 */
export async function askCustomProvider(
  store: PayingStore,
  provider: string,
  action: 'initialize' | 'status',
  data: { reference: string; amount?: number; email?: unknown; currency?: unknown },
): Promise<CustomOutput | null> {
  const selected = await selectedExtension(store.backend, store.id, 'PaymentProvider')
  const earlier =
    action === 'status' && selected?.provider !== provider
      ? await findPaymentProviders(store.backend, store.id)
      : []
  const extension = [selected, ...earlier].find((one) => one?.provider === provider)
  if (!extension) return null
  const output = await callExtension<CustomOutput>(store.backend, extension, {
    type: `payment.${action}`,
    store_id: store.id,
    data,
  })
  if (output) return output
  throw new ProviderError('provider_refused', `${extension.name} sent an answer that can't be read.`)
}

/** Records the payment if the provider says that it has come, or that it won't. */
export async function recordOutput(
  store: PayingStore,
  provider: string,
  reference: string,
  output: CustomOutput,
): Promise<CustomOutput> {
  if (FAILED.includes((output.status ?? '').toLowerCase())) {
    await store.backend.database.query(
      `update app.payments set refusal = 'Payment was not completed.' where id = app.payment_named($1, $2, $3) and paid_at is null`,
      [store.id, provider, reference],
    )
  }
  const isShort =
    isPaid(output) && !(await recordPayment(store, provider, reference, { paid: output.amount ?? undefined }))
  return { ...output, reference, ...(isShort && { status: 'partial' }) }
}
