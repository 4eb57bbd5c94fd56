import type { RowChanges } from '@/foundation/backend/records'
import { PAYMENT_CREDENTIALS } from '@/services/payments/payment-methods'
import { encryptPaymentCredential, type PaymentSettingsForm } from '@/services/settings/payment-settings'
import { updatePaymentSettings } from '@/services/settings/store-settings-service'
import { toPaymentForm, toPaymentRow, typedCredentials } from './payment-form'

/**
 * Stores the form, each typed credential in the vault first. What is still as in `known`, the row that the form was
 * made from, is left alone: it may have been changed in another window since. Returns what was written.
 */
export async function storePaymentForm(
  storeId: string,
  form: PaymentSettingsForm,
  storeCurrency: string,
  known: RowChanges<'payment_settings'> | null = null,
): Promise<RowChanges<'payment_settings'>> {
  // How the form shows columns that are still empty, as most of a new store's are.
  const empty = Object.entries(toPaymentRow(toPaymentForm({}), storeCurrency))
  const before = new Map<string, unknown>(known && empty)
  for (const [column, value] of Object.entries(known ?? {})) if (value !== null) before.set(column, value)
  const shownRow = toPaymentRow(form, storeCurrency)
  const row: RowChanges<'payment_settings'> = Object.fromEntries(
    Object.entries(shownRow).filter(([column, value]) => value !== before.get(column)),
  )
  // One after another, so that the first refusal leaves the settings as they were.
  for (const name of typedCredentials(form)) {
    const { provider } = PAYMENT_CREDENTIALS[name]
    row[`${name}_vault_id`] = await encryptPaymentCredential(
      storeId,
      form.credentials[name],
      `${name}_${storeId}`,
      provider,
    )
    // A key belongs to the environment that it was typed for.
    row[`${provider}_environment`] = shownRow[`${provider}_environment`]
  }
  await updatePaymentSettings(storeId, row)
  return row
}
