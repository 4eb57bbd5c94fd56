import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { settings } from '@/foundation/runtime/settings'
import { forPaymentMethods, type PaymentMethod } from '@/services/payments/payment-methods'

/** The placeholder for a credential that the backend stores and never returns. */
export const MASKED_SECRET = '•'.repeat(24)

export const isMaskedSecret = (value: string): boolean => value.startsWith('••••')

export interface PaymentSettingsForm {
  /** Accepted online. */
  enabled: Record<PaymentMethod, boolean>
  inStore: Record<PaymentMethod, boolean>
  stripe: {
    environment: 'test' | 'live'
    publishableKey: string
    secretKey: string
    webhookSecret: string
    defaultCurrency: string
  }
  paypal: { environment: 'sandbox' | 'live'; clientId: string; secret: string; defaultCurrency: string }
  paystack: { environment: 'test' | 'live'; publicKey: string; secretKey: string }
  mpesa: {
    stkEnabled: boolean
    environment: 'sandbox' | 'production'
    businessNumber: string
    callbackUrl: string
    apiKey: string
    apiSecret: string
    passkey: string
    testPhoneNumber: string
    c2bEnabled: boolean
    c2bValidationEnabled: boolean
    c2bTimeoutMinutes: number
  }
  autoReconciliation: boolean
  defaultPaymentMethod: PaymentMethod
  minimumAmount: string
  maximumAmount: string
}

/** A fresh one with each call. */
export function createDefaultPaymentSettingsForm(): PaymentSettingsForm {
  return {
    enabled: forPaymentMethods(() => false),
    inStore: forPaymentMethods((method) => method === 'cash'),
    stripe: {
      environment: 'test',
      publishableKey: '',
      secretKey: '',
      webhookSecret: '',
      defaultCurrency: '',
    },
    paypal: { environment: 'sandbox', clientId: '', secret: '', defaultCurrency: '' },
    paystack: { environment: 'test', publicKey: '', secretKey: '' },
    mpesa: {
      stkEnabled: false,
      environment: 'sandbox',
      businessNumber: '',
      callbackUrl: '',
      apiKey: '',
      apiSecret: '',
      passkey: '',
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
    return answer?.vaultRefId
  } catch (error) {
    const detail =
      (error instanceof EdgeFunctionError && error.rawMessage) ||
      (error instanceof Error ? error.message : String(error))
    throw new Error(`Failed to encrypt ${provider} credential: ${detail}`)
  }
}

const functionUrl = (path: string) => `${settings.backendUrl}/functions/v1/${path}`

// The merchant registers these addresses with the providers.
export const STRIPE_MERCHANT_WEBHOOK_URL = functionUrl('webhooks-stripe-merchant')
export const PAYSTACK_MERCHANT_WEBHOOK_URL = functionUrl('webhooks-paystack-merchant')

export function getMpesaC2bCallbackUrls(storeId: string) {
  const url = (type: string) => functionUrl(`mpesa-c2b-callback?store_id=${storeId}&type=${type}`)
  return { validationUrl: url('validation'), confirmationUrl: url('confirmation') }
}
