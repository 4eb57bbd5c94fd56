import type { RowChanges } from '@/foundation/backend/records'
import {
  createDefaultPaymentSettingsForm,
  isMaskedSecret,
  MASKED_SECRET,
  type PaymentSettingsForm,
} from '@/services/settings/payment-settings'

export type PaymentMethod = keyof PaymentSettingsForm['enabled']
type Provider = Exclude<PaymentMethod, 'cash'>

interface Credential {
  /** In the vault, before the store's id. */
  name: string
  provider: Provider
  /** The settings' column for the vault's reference. */
  column: keyof RowChanges<'payment_settings'> & `${string}_vault_id`
  read: (form: PaymentSettingsForm) => string
  put: (form: PaymentSettingsForm, value: string) => PaymentSettingsForm
}

function credential<P extends Provider, Field extends keyof PaymentSettingsForm[P]>(
  column: Credential['column'],
  provider: P,
  field: Field,
): Credential {
  return {
    name: column.replace(/_vault_id$/, ''),
    provider,
    column,
    read: (form) => String(form[provider][field]),
    put: (form, value) => ({ ...form, [provider]: { ...form[provider], [field]: value } }),
  }
}

/** In the order in which they are stored. */
const CREDENTIALS = [
  credential('stripe_publishable_key_vault_id', 'stripe', 'publishableKey'),
  credential('stripe_secret_key_vault_id', 'stripe', 'secretKey'),
  credential('stripe_webhook_secret_vault_id', 'stripe', 'webhookSecret'),
  credential('paypal_client_id_vault_id', 'paypal', 'clientId'),
  credential('paypal_secret_vault_id', 'paypal', 'secret'),
  credential('paystack_public_key_vault_id', 'paystack', 'publicKey'),
  credential('paystack_secret_key_vault_id', 'paystack', 'secretKey'),
  credential('mpesa_api_key_vault_id', 'mpesa', 'apiKey'),
  credential('mpesa_api_secret_vault_id', 'mpesa', 'apiSecret'),
  credential('mpesa_passkey_vault_id', 'mpesa', 'passkey'),
]

const isAccepted = ({ enabled, inStore }: PaymentSettingsForm, method: PaymentMethod) =>
  enabled[method] || inStore[method]

/** Switched on, but not set up: no customer can pay with it. */
export function lacksKeys(form: PaymentSettingsForm, method: PaymentMethod): boolean {
  if (!isAccepted(form, method)) return false
  if (method === 'mpesa') {
    const { stkEnabled, c2bEnabled, businessNumber, apiKey, apiSecret, passkey } = form.mpesa
    const isSetUp = stkEnabled
      ? businessNumber && apiKey && apiSecret && passkey
      : c2bEnabled && businessNumber
    return !isSetUp
  }
  const required = {
    cash: [],
    stripe: [form.stripe.publishableKey, form.stripe.secretKey],
    paypal: [form.paypal.clientId, form.paypal.secret],
    paystack: [form.paystack.publicKey, form.paystack.secretKey],
  }
  return required[method].some((key) => key === '')
}

/** Those that someone typed for a provider that is switched on, be it for the till alone. */
export function typedCredentials(form: PaymentSettingsForm): Credential[] {
  return CREDENTIALS.filter(({ provider, read }) => {
    const isUsed = isAccepted(form, provider) && (provider !== 'mpesa' || form.mpesa.stkEnabled)
    return isUsed && read(form) !== '' && !isMaskedSecret(read(form))
  })
}

/** The form with a mask for each credential that is stored; whatever else was typed in their fields is gone. */
export function withStoredCredentials(
  form: PaymentSettingsForm,
  row: RowChanges<'payment_settings'> | null,
): PaymentSettingsForm {
  return CREDENTIALS.reduce((next, { column, put }) => put(next, row?.[column] ? MASKED_SECRET : ''), form)
}

const oneOf = <Value extends string>(value: string | null | undefined, first: Value, other: Value): Value =>
  value === other ? other : first

const METHODS: PaymentMethod[] = ['cash', 'stripe', 'paypal', 'paystack', 'mpesa']

export function toPaymentForm(row: RowChanges<'payment_settings'> | null): PaymentSettingsForm {
  const fresh = createDefaultPaymentSettingsForm()
  if (!row) return fresh
  const isOnline = Boolean(row.mpesa || row.mpesa_c2b_enabled)
  const form: PaymentSettingsForm = {
    enabled: {
      cash: Boolean(row.cash),
      stripe: Boolean(row.stripe),
      paypal: Boolean(row.paypal),
      paystack: Boolean(row.paystack),
      mpesa: isOnline,
    },
    inStore: {
      cash: Boolean(row.cash_instore),
      stripe: Boolean(row.stripe_instore),
      paypal: Boolean(row.paypal_instore),
      paystack: Boolean(row.paystack_instore),
      mpesa: Boolean(row.mpesa_instore || row.mpesa_c2b_instore),
    },
    stripe: {
      ...fresh.stripe,
      environment: oneOf(row.stripe_environment, 'test', 'live'),
      defaultCurrency: row.stripe_default_currency?.toUpperCase() ?? '',
    },
    paypal: {
      ...fresh.paypal,
      environment: oneOf(row.paypal_environment, 'sandbox', 'live'),
      defaultCurrency: row.paypal_default_currency?.toUpperCase() ?? '',
    },
    paystack: { ...fresh.paystack, environment: oneOf(row.paystack_environment, 'test', 'live') },
    mpesa: {
      ...fresh.mpesa,
      // Where M-Pesa is taken at the till alone, the till's own switches say which kind.
      stkEnabled:
        row.mpesa_integration_mode === 'merchant_api' && Boolean(isOnline ? row.mpesa : row.mpesa_instore),
      environment: oneOf(row.mpesa_environment, 'sandbox', 'production'),
      businessNumber: row.mpesa_business_number ?? '',
      callbackUrl: row.mpesa_callback_url ?? '',
      c2bEnabled: Boolean(isOnline ? row.mpesa_c2b_enabled : row.mpesa_c2b_instore),
      c2bValidationEnabled: Boolean(row.mpesa_c2b_validation_enabled),
      c2bTimeoutMinutes: row.mpesa_c2b_timeout_minutes || 10,
    },
    autoReconciliation: Boolean(row.auto_reconciliation),
    defaultPaymentMethod: METHODS.find((method) => method === row.default_payment_method) ?? 'cash',
    minimumAmount: row.minimum_amount?.toString() ?? '',
    maximumAmount: row.maximum_amount?.toString() ?? '',
  }
  return withStoredCredentials(form, row)
}

/** Everything but the credentials, which are stored apart. */
export function toPaymentRow(
  form: PaymentSettingsForm,
  storeCurrency: string,
): RowChanges<'payment_settings'> {
  const { enabled, mpesa } = form
  const currency = (chosen: string) => (chosen || storeCurrency).toUpperCase()
  const takesMpesa = isAccepted(form, 'mpesa')
  const maximum = Number.parseFloat(form.maximumAmount)
  return {
    cash: enabled.cash,
    stripe: enabled.stripe,
    paypal: enabled.paypal,
    paystack: enabled.paystack,
    mpesa: enabled.mpesa && mpesa.stkEnabled,
    mpesa_c2b_enabled: enabled.mpesa && mpesa.c2bEnabled,
    mpesa_integration_mode: mpesa.stkEnabled ? 'merchant_api' : 'manual',
    bank_transfer: false,
    bank_transfer_instore: false,
    cash_instore: isAccepted(form, 'cash'),
    stripe_instore: isAccepted(form, 'stripe'),
    paypal_instore: isAccepted(form, 'paypal'),
    paystack_instore: isAccepted(form, 'paystack'),
    // The till offers just the kinds of M-Pesa that are set up.
    mpesa_instore: takesMpesa && mpesa.stkEnabled,
    mpesa_c2b_instore: takesMpesa && mpesa.c2bEnabled,
    stripe_environment: form.stripe.environment,
    paypal_environment: form.paypal.environment,
    paystack_environment: form.paystack.environment,
    mpesa_environment: mpesa.environment,
    stripe_default_currency: currency(form.stripe.defaultCurrency),
    paypal_default_currency: currency(form.paypal.defaultCurrency),
    // M-Pesa names the number of each payment, and one that differs by a pasted space would be refused.
    mpesa_business_number: mpesa.businessNumber.replace(/\s/g, '') || null,
    mpesa_callback_url: mpesa.callbackUrl || null,
    mpesa_c2b_validation_enabled: mpesa.c2bValidationEnabled,
    mpesa_c2b_timeout_minutes: mpesa.c2bTimeoutMinutes || 10,
    auto_reconciliation: form.autoReconciliation,
    default_payment_method: form.defaultPaymentMethod,
    minimum_amount: Number.parseFloat(form.minimumAmount) || 0,
    maximum_amount: Number.isNaN(maximum) ? null : maximum,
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
