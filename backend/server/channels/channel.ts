import type { Database } from '../../../src/foundation/backend/database.ts'
import { textOfHtml } from '../../../src/foundation/text/html.ts'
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
  /** Units of `currency` for one of the store's own; null while the store has no rate for it. */
  rate: number | null
  /** Whether the store imports its catalogue from this same account. */
  isImportedFrom: boolean
  feedLabel: string
  contentLanguage: string
  dataSourceId: string
}

/** A variant on sale: a row of `app.channel_items`, with absolute addresses and in the channel's currency. */
export interface Item {
  variant_id: string
  product_id: string
  sku: string
  /** What the channel calls the listing that an earlier push made. */
  listing_id: string | null
  name: string
  description: string | null
  brand: string | null
  category: string | null
  google_category: string | null
  meta_category: string | null
  condition: 'new' | 'refurbished' | 'used'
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

export interface ReviewPage {
  /** Without errors where the channel shows the product, or hasn't decided yet. */
  verdicts: Verdict[]
  next?: string
}

export interface ChannelClient {
  batchSize: number
  /** What the channel calls the main picture. */
  imageField: string
  payloadOf(item: Item, channel: Channel): object
  /** A failure of the whole channel is thrown; the verdicts reported before it are kept. */
  push(channel: Channel, items: Item[], report: (verdict: Verdict) => void): Promise<void>
  withdraw(channel: Channel, listingIds: string[]): Promise<void>
  /** What the channel has made since of the products that it took. */
  review?(channel: Channel, cursor?: string): Promise<ReviewPage>
}

export const isCurrencyCode = (text: string) => /^[A-Z]{3}$/.test(text)

type Row = Partial<Database['public']['Tables']['sales_channels']['Row']>

/** A channel that has no row yet has the store's defaults. */
export async function readChannel(
  backend: Backend,
  storeId: string,
  provider: ChannelProvider,
): Promise<Channel> {
  const [store] = await backend.database.query<{
    currency: string | null
    settings: Row | null
    rates: Record<string, number> | null
    is_imported_from: boolean
  }>(
    `select s.currency, to_jsonb(c) as settings,
       (select jsonb_object_agg(currency_code, exchange_rate) from store_currencies
        where store_id = s.id and is_active and exchange_rate > 0) as rates,
       exists (select from merchant_ingestion_sources
         where store_id = s.id and source_type = 'shopify_pull' and feed_url = c.account_id) as is_imported_from
     from stores s
     left join sales_channels c on c.store_id = s.id and c.provider = $2 and c.environment = 'production'
     where s.id = $1`,
    [storeId, provider],
  )
  const row = store?.settings ?? {}
  const currency = (row.target_currency?.trim() || store?.currency || '').toUpperCase()
  const base = store?.currency?.toUpperCase() || currency
  const rates = store?.rates ?? {}
  const rate = rates[currency]
  return {
    backend,
    storeId,
    provider,
    isPushing: Boolean(row.is_enabled) && row.status !== 'disconnected',
    accountId: row.account_id ?? '',
    currency,
    rate: currency === base ? 1 : rate ? rate / (rates[base] ?? 1) : null,
    isImportedFrom: Boolean(store?.is_imported_from),
    feedLabel: row.feed_label?.trim().toUpperCase() ?? '',
    contentLanguage: row.content_language?.trim().toLowerCase() ?? '',
    dataSourceId: row.data_source_id?.trim() ?? '',
  }
}

/** Converts one of the store's prices to the channel's currency, in whole minor units. */
function converterOf({ currency, rate }: Channel): (amount: number) => number {
  if (rate === null || rate === 1 || !isCurrencyCode(currency)) return (amount) => amount
  const { maximumFractionDigits = 2 } = new Intl.NumberFormat('en', {
    style: 'currency',
    currency,
  }).resolvedOptions()
  const units = 10 ** maximumFractionDigits
  return (amount) => Math.round(amount * rate * units) / units
}

export async function readItems(channel: Channel, variantIds: string[]): Promise<Item[]> {
  const { backend, storeId, provider } = channel
  const convert = converterOf(channel)
  const rows = await backend.database.query<{ item: Omit<Item, 'link'> & { slug: string } }>(
    `select item from app.channel_items($1, $2, string_to_array($3, ',')::uuid[]) item`,
    [storeId, provider, variantIds.join()],
  )
  const { publicUrl, storefrontUrl } = backend.settings
  const absolute = (url: string) => (url.startsWith('/') ? `${publicUrl}${url}` : url)
  return rows.map(({ item }) => ({
    ...item,
    description: item.description && textOfHtml(item.description),
    price: convert(item.price),
    list_price: convert(item.list_price),
    link: `${storefrontUrl}/product/${item.slug}`,
    image: item.image && absolute(item.image),
    gallery: item.gallery.filter((url) => url !== item.image).map(absolute),
  }))
}
