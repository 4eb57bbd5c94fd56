/*
 * Sends catalogue items to a Meta product catalogue in batches, and reads back what Meta's review
 * made of them. Pushing and withdrawing share one batch request that differs only in its method,
 * and the SKU serves as the listing id throughout. Calls pass through one function that reads the
 * stored token and sorts failures into a lost connection, a rate limit and the rest. Validation
 * messages in a batch's answer become verdicts of the items they name.
 */
import type { ProductItem } from 'facebook-nodejs-business-sdk'
import { readCredential } from '../integrations/connector-settings.ts'
import { NotConnected } from '../oauth/connection.ts'
import { callProvider, type ProviderRequest } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import type { Channel, ChannelClient, Item, Verdict } from './channel.ts'

type OneOf<Names> = Names[keyof Names]

/** The SDK leaves a batch's body untyped; these are the values that it does enumerate. */
interface Enumerated {
  availability: OneOf<typeof ProductItem.Availability>
  condition: OneOf<typeof ProductItem.Condition>
}

export interface BatchAnswer {
  handles?: string[]
  validation_status?: { retailer_id: string; errors?: { message: string }[] }[]
}

export const GRAPH_API = '/v24.0'
/** Meta issues no refresh token: when this one lapses, the merchant connects again. */
export const META_TOKEN = 'meta_channel_token'
const INVALID_TOKEN = 190

/** The Graph API's codes for "too many calls", which come with a 400 or 403. */
export const META_RATE_LIMITS = [4, 17, 32, 613, 80000, 80003, 80004, 80009, 80014]

async function callMeta<Answer>(
  { backend, storeId, accountId }: Channel,
  edge: string,
  request: ProviderRequest,
): Promise<Answer> {
  const bearer = await readCredential(backend, storeId, META_TOKEN)
  // A token that was never stored ends the same way as one that has lapsed: the merchant has to
  // connect.
  if (!bearer) throw new NotConnected('meta_channel')
  try {
    return await callProvider<Answer>(backend, 'meta', `${GRAPH_API}/${accountId}/${edge}`, {
      ...request,
      bearer,
    })
  } catch (error) {
    if (!(error instanceof ProviderError)) throw error
    // Object() turns a missing answer into an empty object, so the lookup gives undefined where it
    // would otherwise throw inside the error handling.
    const code = Object(error.answer).error?.code
    if (code === INVALID_TOKEN || error.providerStatus === 401) throw new NotConnected('meta_channel')
    // A rate limit gets the code `provider_busy`, by which a push tells a pause from a failed
    // attempt.
    throw META_RATE_LIMITS.includes(code) ? new ProviderError('provider_busy', error.message) : error
  }
}

/**
 * With `allow_upsert`, an UPDATE also creates the products that the catalogue doesn't have yet, so
 * a push needn't know which are new.
 */
const sendBatch = (channel: Channel, method: 'UPDATE' | 'DELETE', items: object[]) =>
  callMeta<BatchAnswer>(channel, 'items_batch', {
    json: {
      item_type: 'PRODUCT_ITEM',
      allow_upsert: true,
      requests: items.map((data) => ({ method, data })),
    },
  })

export interface ReviewedItem {
  retailer_id: string
  review_status?: OneOf<typeof ProductItem.ReviewStatus> | ''
  review_rejection_reasons?: string[]
}
/**
 * The type admits only names that both the SDK and ReviewedItem know, so a misspelt field doesn't
 * compile.
 */
const REVIEWED: (keyof typeof ProductItem.Fields & keyof ReviewedItem)[] = [
  'retailer_id',
  'review_status',
  'review_rejection_reasons',
]

function verdictOf({
  retailer_id: sku,
  review_status,
  review_rejection_reasons: reasons,
}: ReviewedItem): Verdict {
  // Only an outright rejection counts. A pending, blank or absent status gives a verdict without
  // errors.
  if (review_status !== 'rejected') return { sku }
  // Without this fallback, a rejection that lists no reasons would be stored with nothing to show
  // the merchant.
  const messages = reasons?.length ? reasons : ['Disapproved by Meta']
  return { sku, errors: messages.map((message) => ({ code: 'disapproved', message })) }
}

function payloadOf(item: Item, { currency }: Channel) {
  // 12.5 in EUR becomes "12.50 EUR".
  const money = (amount: number) => `${amount.toFixed(2)} ${currency}`
  // Commas separate the pairs and colons split name from value, so both are blanked inside a
  // value: Size with "10:5" is sent as "Size:10 5".
  const details = item.details.map(({ name, value }) => `${name}:${value.replace(/[,:]/g, ' ')}`)
  return {
    id: item.sku,
    title: item.name.slice(0, 200),
    description: item.description?.slice(0, 9999),
    availability: item.in_stock ? 'in stock' : 'out of stock',
    condition: item.condition,
    price: money(item.list_price),
    // An update keeps the fields that it leaves out, so a sale that has ended is blanked.
    sale_price: item.price < item.list_price ? money(item.price) : '',
    link: item.link,
    image_link: item.image ?? undefined,
    additional_image_link: item.gallery.slice(0, 20),
    brand: item.brand ?? undefined,
    gtin: item.gtin ?? undefined,
    item_group_id: item.has_variants ? item.product_id : undefined,
    google_product_category: item.google_category ?? undefined,
    fb_product_category: item.meta_category ?? undefined,
    additional_variant_attribute: details.join(),
  } satisfies Enumerated & Record<string, unknown>
}

export const meta: ChannelClient = {
  batchSize: 250,
  imageField: 'image_url',
  payloadOf,
  async push(channel, items, report) {
    const answer = await sendBatch(
      channel,
      'UPDATE',
      items.map((item) => payloadOf(item, channel)),
    )
    // An item that has errors is refused. One without them counts as taken only if the answer
    // holds a handle. With neither, the batch fails, though verdicts reported before that stand.
    for (const { sku } of items) {
      const errors = answer.validation_status?.find(({ retailer_id }) => retailer_id === sku)?.errors
      if (errors?.length) report({ sku, errors: errors.map(({ message }) => ({ code: 'refused', message })) })
      else if (answer.handles?.length) report({ sku, listingId: sku })
      else throw new ProviderError('provider_refused', 'Meta did not take the products.')
    }
  },
  async review(channel, after) {
    const query = { fields: REVIEWED.join(), limit: '250', ...(after && { after }) }
    const page = await callMeta<{
      data: ReviewedItem[]
      paging?: { next?: string; cursors?: { after?: string } }
    }>(channel, 'products', { query })
    // The last page can still carry an `after` cursor, so the presence of the `next` link decides
    // whether there is more to read.
    return {
      verdicts: page.data.map(verdictOf),
      next: page.paging?.next && page.paging.cursors?.after,
    }
  },
  async withdraw(channel, listingIds) {
    await sendBatch(
      channel,
      'DELETE',
      listingIds.map((id) => ({ id })),
    )
  },
}
