import type { Row, RowChanges } from '@/foundation/backend/records'
import {
  forPaymentMethods,
  PAYMENT_METHOD_IDS,
  type PaymentCredential,
  type PaymentMethod,
  type PaymentProvider,
} from '@/services/payments/payment-methods'
import {
  createDefaultPaymentSettingsForm,
  isMaskedSecret,
  MASKED_SECRET,
  type PaymentSettingsForm,
} from '@/services/settings/payment-settings'

interface Credential {
  provider: PaymentProvider
  read: (form: PaymentSettingsForm) => string
  put: (form: PaymentSettingsForm, value: string) => PaymentSettingsForm
}

const credential = <Provider extends PaymentProvider>(
  provider: Provider,
  field: keyof PaymentSettingsForm[Provider],
): Credential => ({
  provider,
  read: (form) => String(form[provider][field]),
  put: (form, value) => ({ ...form, [provider]: { ...form[provider], [field]: value } }),
})

/** In the order in which they are stored. */
export const CREDENTIALS: Record<PaymentCredential, Credential> = {
  stripe_publishable_key: credential('stripe', 'publishableKey'),
  stripe_secret_key: credential('stripe', 'secretKey'),
  stripe_webhook_secret: credential('stripe', 'webhookSecret'),
  paypal_client_id: credential('paypal', 'clientId'),
  paypal_secret: credential('paypal', 'secret'),
  paystack_public_key: credential('paystack', 'publicKey'),
  paystack_secret_key: credential('paystack', 'secretKey'),
  mpesa_api_key: credential('mpesa', 'apiKey'),
  mpesa_api_secret: credential('mpesa', 'apiSecret'),
  mpesa_passkey: credential('mpesa', 'passkey'),
}
const CREDENTIAL_NAMES = Object.keys(CREDENTIALS) as PaymentCredential[]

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
export function typedCredentials(form: PaymentSettingsForm): PaymentCredential[] {
  return CREDENTIAL_NAMES.filter((name) => {
    const { provider, read } = CREDENTIALS[name]
    const isUsed = isAccepted(form, provider) && (provider !== 'mpesa' || form.mpesa.stkEnabled)
    return isUsed && read(form) !== '' && !isMaskedSecret(read(form))
  })
}

/** The form with a mask for each credential that is stored; whatever else was typed in their fields is gone. */
export function withStoredCredentials(
  form: PaymentSettingsForm,
  row: RowChanges<'payment_settings'> | null,
): PaymentSettingsForm {
  return CREDENTIAL_NAMES.reduce(
    (next, name) => CREDENTIALS[name].put(next, row?.[`${name}_vault_id`] ? MASKED_SECRET : ''),
    form,
  )
}

const oneOf = <Value extends string>(value: string | null | undefined, first: Value, other: Value): Value =>
  value === other ? other : first

export function toPaymentForm(row: RowChanges<'payment_settings'> | null): PaymentSettingsForm {
  const fresh = createDefaultPaymentSettingsForm()
  if (!row) return fresh
  const isOnline = Boolean(row.mpesa || row.mpesa_c2b_enabled)
  const form: PaymentSettingsForm = {
    enabled: { ...forPaymentMethods((method) => Boolean(row[method])), mpesa: isOnline },
    inStore: {
      ...forPaymentMethods((method) => Boolean(row[`${method}_instore`])),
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

export function toPaymentRow(form: PaymentSettingsForm, storeCurrency: string): FormColumns {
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
