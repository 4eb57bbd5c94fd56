import { type RegionRule, TILL_METHOD_IDS, TILL_METHODS } from '@/services/payments/payment-methods'

/** Where a provider works; the others work everywhere. */
export const PROVIDER_REGION_RULES: Record<string, RegionRule> = Object.fromEntries(
  TILL_METHOD_IDS.flatMap((id) => {
    const method = TILL_METHODS[id]
    return 'region' in method ? [[id, method.region]] : []
  }),
)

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
