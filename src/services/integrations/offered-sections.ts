import type { DeploymentFlags } from '@/foundation/deployment/deployment-flags'
import { CHANNEL_APPS } from '@/services/integrations/sales-channels'

const PROVIDERS: Record<string, string[]> = {
  marketing: ['klaviyo'],
  'google-ads': ['google_ads'],
  'meta-ads': ['meta_ads'],
  accounting: ['quickbooks'],
  'sales-channels': Object.values(CHANNEL_APPS),
}

/** Whether the integrations page has the section: not where the store's agency offers none of its providers. */
export function isSectionOffered(id: string, flags: DeploymentFlags, hiddenProviders: string[]): boolean {
  if (id === 'api-keys') return flags['merchants.api_keys_enabled'] === true
  return !PROVIDERS[id]?.every((provider) => hiddenProviders.includes(provider))
}
