/** What a store connects in each section of the integrations page. */
export const CONNECTIONS: Record<string, string> = {
  marketing: 'Klaviyo',
  accounting: 'QuickBooks',
  'catalog-sync': 'Shopify',
  'google-ads': 'Google Ads',
  'meta-ads': 'Meta Ads',
  notifications: 'Email & SMS',
  'sales-channels': 'Sales channels',
  tax: 'Avalara',
  'api-keys': 'Connected apps',
}

/** The page for an event of an integration, whose record begins with its section, as in "meta-ads:ID". */
export function integrationPage(recordId?: string | null): string {
  const [section] = /^[a-z-]+(?=:|$)/.exec(recordId ?? '') ?? []
  return section ? `/integrations?section=${section}` : '/integrations'
}
