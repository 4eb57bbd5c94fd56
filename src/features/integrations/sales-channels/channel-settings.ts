/**
 * Holds the constants and small lookups that the channel components share.
 */
export const SYNC_FREQUENCY_OPTIONS = [
  { value: '6', label: 'Every 6 hours' },
  { value: '12', label: 'Every 12 hours' },
  { value: '24', label: 'Once a day' },
]

/**
 * A number, while the options hold strings: the select looks for '24', so that option has to
 * exist.
 */
export const DEFAULT_SYNC_HOURS = 24

export const EXAMPLE_SHOP_DOMAIN = 'your-store.myshopify.com'

const CHANNEL_CONFIG_FIELD_LABELS: Record<string, string> = {
  feed_label: 'Feed label',
  content_language: 'Content language',
  target_currency: 'Currency',
  currency: 'Currency',
  data_source_id: 'Data source ID',
}

/**
 * A field without a label comes back under its own name, and a missing or empty one as
 * 'configuration'.
 */
export const configFieldLabel = (field?: string) =>
  field ? (CHANNEL_CONFIG_FIELD_LABELS[field] ?? field) : 'configuration'

/** A channel in error still has its account: it can be switched, pushed and disconnected. */
export const isConnected = (channel?: { status: string }) =>
  channel?.status === 'connected' || channel?.status === 'error'
