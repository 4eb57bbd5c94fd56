import { encryptPaymentCredential, type PaymentSettingsForm } from '@/services/settings/payment-settings'
import { updatePaymentSettings } from '@/services/settings/store-settings-service'
import { toPaymentRow, typedCredentials } from './payment-form'

/** Stores the form, each typed credential in the vault first. */
export async function storePaymentForm(
  storeId: string,
  form: PaymentSettingsForm,
  storeCurrency: string,
): Promise<void> {
  const row = toPaymentRow(form, storeCurrency)
  // One after another, so that the first refusal leaves the settings as they were.
  for (const { name, provider, column, read } of typedCredentials(form)) {
    row[column] = await encryptPaymentCredential(storeId, read(form), `${name}_${storeId}`, provider)
  }
  await updatePaymentSettings(storeId, row)
}
