/*
 * Holds the shape of the payment settings form and what surrounds it: its starting values, the
 * mask shown for a stored credential, the exchange of a secret for a vault reference, and the
 * backend addresses that providers call. The form's records are keyed by the lists from
 * payment-methods, which also supply the keys of the default values.
 */
import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { settings } from '@/foundation/runtime/settings'
import {
  CURRENCY_CHOOSERS,
  type CurrencyChooser,
  PAYMENT_CREDENTIAL_NAMES,
  PAYMENT_METHOD_IDS,
  PAYMENT_METHODS,
  PAYMENT_PROVIDERS,
  type PaymentCredential,
  type PaymentMethod,
  type PaymentProvider,
  valuesFor,
} from '@/services/payments/payment-methods'

/** The placeholder for a credential that the backend stores and never returns. */
export const MASKED_SECRET = '•'.repeat(24)

/**
 * Four leading bullets are enough, so MASKED_SECRET passes with its 24, while an empty field or a
 * newly typed credential does not.
 */
export const isMaskedSecret = (value: string): boolean => value.startsWith('••••')

export interface PaymentSettingsForm {
  /** Accepted online. */
  enabled: Record<PaymentMethod, boolean>
  inStore: Record<PaymentMethod, boolean>
  environment: Record<PaymentProvider, string>
  /** What each charges; empty for the store's own. */
  currency: Record<CurrencyChooser, string>
  credentials: Record<PaymentCredential, string>
  mpesa: {
    stkEnabled: boolean
    businessNumber: string
    callbackUrl: string
    testPhoneNumber: string
    c2bEnabled: boolean
    c2bValidationEnabled: boolean
    c2bTimeoutMinutes: number
  }
  autoReconciliation: boolean
  defaultPaymentMethod: PaymentMethod
  /**
   * Both limits are kept as text, and an empty one means that nothing has been entered.
   */
  minimumAmount: string
  maximumAmount: string
}

/** A fresh one with each call. */
export function createDefaultPaymentSettingsForm(): PaymentSettingsForm {
  // Nothing is accepted online at first, and only cash in the store, which is why cash is also the
  // default method. Each provider starts in its test environment.
  return {
    enabled: valuesFor(PAYMENT_METHOD_IDS, () => false),
    inStore: valuesFor(PAYMENT_METHOD_IDS, (method) => method === 'cash'),
    environment: valuesFor(PAYMENT_PROVIDERS, (provider) => PAYMENT_METHODS[provider].environments.test),
    currency: valuesFor(CURRENCY_CHOOSERS, () => ''),
    credentials: valuesFor(PAYMENT_CREDENTIAL_NAMES, () => ''),
    mpesa: {
      stkEnabled: false,
      businessNumber: '',
      callbackUrl: '',
      testPhoneNumber: '',
      c2bEnabled: false,
      c2bValidationEnabled: false,
      c2bTimeoutMinutes: 10,
    },
    autoReconciliation: false,
    defaultPaymentMethod: 'cash',
    minimumAmount: '',
    maximumAmount: '',
  }
}

/** Puts a credential into the backend's vault and returns the reference that the settings keep of it. */
export async function encryptPaymentCredential(
  storeId: string,
  secretValue: string,
  secretName: string,
  provider: string,
): Promise<string | undefined> {
  try {
    const answer = await invokeEdgeFunction<{ vaultRefId?: string } | null>('encrypt-payment-credential', {
      storeId,
      secretValue,
      secretName,
      provider,
    })
    // Undefined if the answer is null or carries no reference, so a caller has to check it before
    // storing it.
    return answer?.vaultRefId
  } catch (error) {
    // The raw message of an edge function's error comes first; if that is empty, the error's own
    // message is used, and a thrown value that is no Error is turned into text.
    const detail =
      (error instanceof EdgeFunctionError && error.rawMessage) ||
      (error instanceof Error ? error.message : String(error))
    throw new Error(`Failed to encrypt ${provider} credential: ${detail}`)
  }
}

/**
 * The path is inserted as it is, so it may carry a query string, as the M-Pesa addresses do.
 */
const functionUrl = (path: string) => `${settings.backendUrl}/functions/v1/${path}`

// The merchant registers these addresses with the providers.
export const STRIPE_MERCHANT_WEBHOOK_URL = functionUrl('webhooks-stripe-merchant')
export const PAYSTACK_MERCHANT_WEBHOOK_URL = functionUrl('webhooks-paystack-merchant')

/**
 * Both addresses lead to the same function, which can tell the calls apart by the type in the
 * query.
 */
export function getMpesaC2bCallbackUrls(storeId: string) {
  const url = (type: string) => functionUrl(`mpesa-c2b-callback?store_id=${storeId}&type=${type}`)
  return { validationUrl: url('validation'), confirmationUrl: url('confirmation') }
}
