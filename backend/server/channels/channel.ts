import type { Database } from '../../../src/foundation/backend/database.ts'
import type { ChannelItemError, ChannelProvider } from '../../../src/services/integrations/sales-channels.ts'
import type { Backend } from '../backend.ts'

/** A store's link to one channel, with its settings as they are sent. */
export interface Channel {
  backend: Backend
  storeId: string
  provider: ChannelProvider
  isPushing: boolean
  accountId: string
  currency: string
  feedLabel: string
  contentLanguage: string
  dataSourceId: string
}

/** A variant on sale: a row of `app.channel_items`, with absolute addresses. */
export interface Item {
  variant_id: string
  product_id: string
  sku: string
  name: string
  description: string | null
  brand: string | null
  category: string | null
  google_category: string | null
  meta_category: string | null
  condition: string
  gtin: string | null
  mpn: string | null
  has_variants: boolean
  in_stock: boolean
  list_price: number
  price: number
  link: string
  image: string | null
  gallery: string[]
  details: { name: string; value: string }[]
  faults: ('description' | 'brand' | 'image' | 'gtin')[]
}

/** An item without `errors` was accepted. */
export interface Verdict {
  sku: string
  listingId?: string
  errors?: ChannelItemError[]
}

export interface ChannelClient {
  batchSize: number
  /** What the channel calls the main picture. */
  imageField: string
  payloadOf(item: Item, channel: Channel): object
  /** A failure of the whole channel is thrown; the verdicts reported before it are kept. */
  push(channel: Channel, items: Item[], report: (verdict: Verdict) => void): Promise<void>
  withdraw(channel: Channel, listingIds: string[]): Promise<void>
}

type Row = Partial<Database['public']['Tables']['sales_channels']['Row']>

/** A channel that has no row yet has the store's defaults. */
export async function readChannel(
  backend: Backend,
  storeId: string,
  provider: ChannelProvider,
): Promise<Channel> {
  const [found] = await backend.database.query<{ currency: string | null; settings: Row | null }>(
    `select s.currency, to_jsonb(c) as settings from stores s
     left join sales_channels c on c.store_id = s.id and c.provider = $2 and c.environment = 'production'
     where s.id = $1`,
    [storeId, provider],
  )
  const row = found?.settings ?? {}
  return {
    backend,
    storeId,
    provider,
    isPushing: Boolean(row.is_enabled) && row.status !== 'disconnected',
    accountId: row.account_id ?? '',
    currency: (row.target_currency?.trim() || found?.currency || '').toUpperCase(),
    feedLabel: row.feed_label?.trim().toUpperCase() ?? '',
    contentLanguage: row.content_language?.trim().toLowerCase() ?? '',
    dataSourceId: row.data_source_id?.trim() ?? '',
  }
}

export async function readItems(
  { backend, storeId, provider }: Channel,
  variantIds: string[],
): Promise<Item[]> {
  const rows = await backend.database.query<{ item: Omit<Item, 'link'> & { slug: string } }>(
    `select item from app.channel_items($1, $2, string_to_array($3, ',')::uuid[]) item`,
    [storeId, provider, variantIds.join()],
  )
  const { publicUrl, storefrontUrl } = backend.settings
  const absolute = (url: string) => (url.startsWith('/') ? `${publicUrl}${url}` : url)
  return rows.map(({ item }) => ({
    ...item,
    link: `${storefrontUrl}/product/${item.slug}`,
    image: item.image && absolute(item.image),
    gallery: item.gallery.filter((url) => url !== item.image).map(absolute),
  }))
}
