export const SALES_CHANNELS = [
  { value: 'google', label: 'Google' },
  { value: 'meta', label: 'Meta' },
  { value: 'shopify', label: 'Shopify' },
] as const

/** The OAuth app that each channel signs in through. */
export const CHANNEL_APPS = { google: 'google_channel', meta: 'meta_channel', shopify: 'shopify' } as const

export type ChannelProvider = (typeof SALES_CHANNELS)[number]['value']

export const channelLabel = (provider: string) =>
  SALES_CHANNELS.find(({ value }) => value === provider)?.label ?? provider

export interface ChannelItemError {
  /** "required": a product field is missing. "config": a setting of the channel is. Others are only shown. */
  code?: string
  /** In the channel's own spelling, such as `imageLink`. */
  field?: string
  message: string
}

export interface ChannelPreviewItem {
  sku: string
  name: string
  product_id?: string
  variant_id?: string
  category: string | null
  status: 'ready' | 'rejected'
  errors: ChannelItemError[]
  payload?: unknown
}

export interface ChannelPreview {
  summary: { total: number; ready: number; rejected: number }
  config: Record<'target_currency' | 'feed_label' | 'content_language', string | null>
  items: ChannelPreviewItem[]
}
