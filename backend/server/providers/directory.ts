import {
  PAYMENT_METHODS,
  PAYMENT_PROVIDERS,
  valuesFor,
} from '../../../src/services/payments/payment-methods.ts'

export interface Provider {
  /** Begins the sentence of an error. */
  label: string
  /** The published address; none where each account has a host of its own. */
  url?: string
  /** Where it takes no real money, if that is another host. */
  sandboxUrl?: string
}

/** The payment providers, as `payment-methods.ts` describes them. */
const PAYMENT_HOSTS = valuesFor(PAYMENT_PROVIDERS, (id): Provider => {
  const { label, hosts }: { label: string; hosts: { live: string; test?: string } } = PAYMENT_METHODS[id]
  return { label, url: hosts.live, sandboxUrl: hosts.test }
})

/** One entry for each host, in alphabetical order. The setting `<NAME>_URL` replaces its address. */
export const PROVIDERS = {
  assistant: { label: 'The assistant', url: 'https://api.anthropic.com' },
  avalara: {
    label: 'Avalara',
    url: 'https://rest.avatax.com',
    sandboxUrl: 'https://sandbox-rest.avatax.com',
  },
  gemini: { label: 'The media generator', url: 'https://generativelanguage.googleapis.com' },
  google_ads: { label: 'Google Ads', url: 'https://googleads.googleapis.com' },
  google_consent: { label: 'Google', url: 'https://accounts.google.com' },
  google_data_manager: { label: 'Google Data Manager', url: 'https://datamanager.googleapis.com' },
  google_merchant: { label: 'Google', url: 'https://merchantapi.googleapis.com' },
  google_token: { label: 'Google', url: 'https://oauth2.googleapis.com' },
  intuit_consent: { label: 'QuickBooks', url: 'https://appcenter.intuit.com' },
  intuit_revoke: { label: 'QuickBooks', url: 'https://developer.api.intuit.com' },
  intuit_token: { label: 'QuickBooks', url: 'https://oauth.platform.intuit.com' },
  klaviyo: { label: 'Klaviyo', url: 'https://a.klaviyo.com' },
  klaviyo_consent: { label: 'Klaviyo', url: 'https://www.klaviyo.com' },
  meta: { label: 'Meta', url: 'https://graph.facebook.com' },
  meta_consent: { label: 'Meta', url: 'https://www.facebook.com' },
  pexels: { label: 'The image search', url: 'https://api.pexels.com' },
  quickbooks: { label: 'QuickBooks', url: 'https://quickbooks.api.intuit.com' },
  quarro: { label: 'Quarro' },
  resend: { label: 'Resend', url: 'https://api.resend.com' },
  shippo: { label: 'Shippo', url: 'https://api.goshippo.com' },
  shopify: { label: 'Shopify' },
  twilio: { label: 'Twilio', url: 'https://api.twilio.com' },
  ...PAYMENT_HOSTS,
} satisfies Record<string, Provider>

export type ProviderName = keyof typeof PROVIDERS

export const urlSettingOf = (name: string) => `${name.toUpperCase()}_URL`
