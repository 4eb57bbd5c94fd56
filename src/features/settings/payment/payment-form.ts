import type { Row, RowChanges } from '@/foundation/backend/records'
import {
  CURRENCY_CHOOSERS,
  PAYMENT_CREDENTIAL_NAMES,
  PAYMENT_CREDENTIALS,
  PAYMENT_METHOD_IDS,
  PAYMENT_METHODS,
  PAYMENT_PROVIDERS,
  type PaymentCredential,
  type PaymentMethod,
  valuesFor,
} from '@/services/payments/payment-methods'
import {
  createDefaultPaymentSettingsForm,
  isMaskedSecret,
  MASKED_SECRET,
  type PaymentSettingsForm,
} from '@/services/settings/payment-settings'
import { parseMoney, unreadAmount } from '@/ui/money-text'

const isAccepted = ({ enabled, inStore }: PaymentSettingsForm, method: PaymentMethod) =>
  enabled[method] || inStore[method]

/** Shops enter their own phone's for that of a till, but M-Pesa reports no payment to a phone. */
export const isPhoneNumber = (businessNumber: string) =>
  /^(\+?254|0)?[17]\d{8}$/.test(businessNumber.replace(/\s/g, ''))

/** Switched on, but not set up: no customer can pay with it. */
export function lacksKeys(form: PaymentSettingsForm, method: PaymentMethod): boolean {
  if (!isAccepted(form, method)) return false
  const isKeyMissing = PAYMENT_CREDENTIAL_NAMES.some((name) => {
    const { provider, isOptional } = PAYMENT_CREDENTIALS[name]
    return provider === method && !isOptional && form.credentials[name] === ''
  })
  if (method !== 'mpesa') return isKeyMissing
  const { stkEnabled, c2bEnabled, businessNumber } = form.mpesa
  return !businessNumber || isPhoneNumber(businessNumber) || (stkEnabled ? isKeyMissing : !c2bEnabled)
}

/** Set to live payments, with keys that were given for test payments: the till takes none with them. */
export function hasTestKeys(
  form: PaymentSettingsForm,
  known: PaymentSettingsForm,
  method: PaymentMethod,
): boolean {
  const provider = PAYMENT_PROVIDERS.find((id) => id === method)
  if (!provider || !isAccepted(form, method)) return false
  const environment = form.environment[provider]
  if (environment !== PAYMENT_METHODS[provider].environments.live) return false
  return PAYMENT_CREDENTIAL_NAMES.some((name) => {
    if (PAYMENT_CREDENTIALS[name].provider !== provider) return false
    const value = form.credentials[name]
    return isMaskedSecret(value) ? known.environment[provider] !== environment : /^[prs]k_test_/.test(value)
  })
}

/** Those that someone typed for a provider that is switched on, be it for the till alone. */
export function typedCredentials(form: PaymentSettingsForm): PaymentCredential[] {
  return PAYMENT_CREDENTIAL_NAMES.filter((name) => {
    const { provider } = PAYMENT_CREDENTIALS[name]
    const value = form.credentials[name]
    const isUsed = isAccepted(form, provider) && (provider !== 'mpesa' || form.mpesa.stkEnabled)
    return isUsed && value !== '' && !isMaskedSecret(value)
  })
}

/** The form with a mask for each credential that is stored; whatever else was typed in their fields is gone. */
export const withStoredCredentials = (
  form: PaymentSettingsForm,
  row: RowChanges<'payment_settings'> | null,
): PaymentSettingsForm => ({
  ...form,
  credentials: valuesFor(PAYMENT_CREDENTIAL_NAMES, (name) =>
    row?.[`${name}_vault_id`] ? MASKED_SECRET : '',
  ),
})

export function toPaymentForm(row: RowChanges<'payment_settings'> | null): PaymentSettingsForm {
  const fresh = createDefaultPaymentSettingsForm()
  if (!row) return fresh
  const isOnline = Boolean(row.mpesa || row.mpesa_c2b_enabled)
  const form: PaymentSettingsForm = {
    enabled: { ...valuesFor(PAYMENT_METHOD_IDS, (method) => Boolean(row[method])), mpesa: isOnline },
    inStore: {
      ...valuesFor(PAYMENT_METHOD_IDS, (method) => Boolean(row[`${method}_instore`])),
      mpesa: Boolean(row.mpesa_instore || row.mpesa_c2b_instore),
    },
    environment: valuesFor(PAYMENT_PROVIDERS, (provider) => {
      const { test, live } = PAYMENT_METHODS[provider].environments
      return row[`${provider}_environment`] === live ? live : test
    }),
    currency: valuesFor(
      CURRENCY_CHOOSERS,
      (provider) => row[`${provider}_default_currency`]?.toUpperCase() ?? '',
    ),
    credentials: fresh.credentials,
    mpesa: {
      ...fresh.mpesa,
      // Where M-Pesa is taken at the till alone, the till's own switches say which kind.
      stkEnabled:
        row.mpesa_integration_mode === 'merchant_api' && Boolean(isOnline ? row.mpesa : row.mpesa_instore),
      businessNumber: row.mpesa_business_number ?? '',
      callbackUrl: row.mpesa_callback_url ?? '',
      c2bEnabled: Boolean(isOnline ? row.mpesa_c2b_enabled : row.mpesa_c2b_instore),
      c2bValidationEnabled: Boolean(row.mpesa_c2b_validation_enabled),
      c2bTimeoutMinutes: row.mpesa_c2b_timeout_minutes || 10,
    },
    autoReconciliation: Boolean(row.auto_reconciliation),
    defaultPaymentMethod:
      PAYMENT_METHOD_IDS.find((method) => method === row.default_payment_method) ?? 'cash',
    minimumAmount: row.minimum_amount?.toString() ?? '',
    maximumAmount: row.maximum_amount?.toString() ?? '',
  }
  return withStoredCredentials(form, row)
}

/** Every column that the form has, so that a new one can't be forgotten. The credentials are stored apart. */
type FormColumns = Omit<
  Row<'payment_settings'>,
  'id' | 'store_id' | 'created_at' | 'updated_at' | `${string}_vault_id`
>

/** The columns that begin with these names. */
const columnsOf = <Name extends string, Ending extends string, Value>(
  names: readonly Name[],
  ending: Ending,
  choose: (name: Name) => Value,
) =>
  Object.fromEntries(names.map((name) => [`${name}${ending}`, choose(name)])) as Record<
    `${Name}${Ending}`,
    Value
  >

/** As many as any currency has. */
export const LIMIT_DIGITS = 3

function readLimit(text: string): number | null {
  const unread = unreadAmount(text, LIMIT_DIGITS)
  if (unread) throw new Error(unread)
  return parseMoney(text, LIMIT_DIGITS)
}

export function toPaymentRow(form: PaymentSettingsForm, storeCurrency: string): FormColumns {
  const { enabled, mpesa } = form
  const takesMpesa = isAccepted(form, 'mpesa')
  return {
    ...enabled,
    ...columnsOf(PAYMENT_METHOD_IDS, '_instore', (method) => isAccepted(form, method)),
    ...columnsOf(PAYMENT_PROVIDERS, '_environment', (provider) => form.environment[provider]),
    ...columnsOf(CURRENCY_CHOOSERS, '_default_currency', (provider) =>
      (form.currency[provider] || storeCurrency).toUpperCase(),
    ),
    bank_transfer: false,
    bank_transfer_instore: false,
    mpesa: enabled.mpesa && mpesa.stkEnabled,
    mpesa_c2b_enabled: enabled.mpesa && mpesa.c2bEnabled,
    mpesa_integration_mode: mpesa.stkEnabled ? 'merchant_api' : 'manual',
    // The till offers just the kinds of M-Pesa that are set up.
    mpesa_instore: takesMpesa && mpesa.stkEnabled,
    mpesa_c2b_instore: takesMpesa && mpesa.c2bEnabled,
    // M-Pesa names the number of each payment, and one that differs by a pasted space would be refused.
    mpesa_business_number: mpesa.businessNumber.replace(/\s/g, '') || null,
    mpesa_callback_url: mpesa.callbackUrl || null,
    mpesa_c2b_validation_enabled: mpesa.c2bValidationEnabled,
    mpesa_c2b_timeout_minutes: mpesa.c2bTimeoutMinutes || 10,
    auto_reconciliation: form.autoReconciliation,
    default_payment_method: form.defaultPaymentMethod,
    minimum_amount: readLimit(form.minimumAmount) ?? 0,
    maximum_amount: readLimit(form.maximumAmount),
  }
}

/** A method that is accepted online is accepted at the till, too; one that goes off online stays on there. */
export function switchMethod(
  form: PaymentSettingsForm,
  method: PaymentMethod,
  where: 'enabled' | 'inStore',
  isOn: boolean,
): PaymentSettingsForm {
  const enabled = where === 'enabled' ? isOn : form.enabled[method]
  const inStore = where === 'inStore' ? isOn || enabled : isOn || form.inStore[method]
  return {
    ...form,
    enabled: { ...form.enabled, [method]: enabled },
    inStore: { ...form.inStore, [method]: inStore },
  }
}
