interface RegionRule {
  codes: string[]
  /** Parts of country names, in lower case. */
  names: string[]
  currencies: string[]
}

const MPESA: RegionRule = { codes: ['KE'], names: ['kenya'], currencies: ['KES'] }

/** Where a provider works; the others work everywhere. */
export const PROVIDER_REGION_RULES: Record<string, RegionRule> = {
  mpesa: MPESA,
  mpesa_c2b: MPESA,
  paystack: {
    codes: ['NG', 'GH', 'ZA', 'KE', 'CI'],
    names: [
      'nigeria',
      'ghana',
      'south africa',
      'kenya',
      "côte d'ivoire",
      'cote d’ivoire',
      "cote d'ivoire",
      'cote d ivoire',
      'ivory coast',
    ],
    currencies: ['NGN', 'GHS', 'ZAR', 'KES', 'XOF'],
  },
}

/** Whether a store may use the provider, by its country or else by its currency. */
export function isPaymentProviderAvailable(
  provider: string,
  storeCountry: string | null | undefined,
  storeCurrency: string | null | undefined,
): boolean {
  const rule = Object.hasOwn(PROVIDER_REGION_RULES, provider) ? PROVIDER_REGION_RULES[provider] : undefined
  if (!rule) return true
  const country = (storeCountry ?? '').trim().toLowerCase()
  const isThere = /^[a-z]{2}$/.test(country)
    ? rule.codes.includes(country.toUpperCase())
    : country !== '' && rule.names.some((name) => country.includes(name))
  return isThere || rule.currencies.includes((storeCurrency ?? '').trim().toUpperCase())
}
