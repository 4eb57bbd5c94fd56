/*
 * Turns catalogue items into Google Merchant product inputs and sends, reads back and removes them
 * through the Merchant API. Push and withdraw first settle which data source they write to, then
 * work through their list in parallel groups. Review reads one page of the account's products and
 * turns their issues into verdicts. Requests go through one helper that obtains the store's token.
 * A refusal with status 400 becomes the verdict of that item, while another failure ends the whole
 * call.
 */
import type {
  merchantapi_products_v1 as Products,
  merchantapi_datasources_v1 as Sources,
} from '@googleapis/merchantapi'
import { withAccessToken } from '../oauth/tokens.ts'
import { callProvider, type ProviderRequest } from '../providers/call-provider.ts'
import { hasProviderStatus } from '../providers/provider-error.ts'
import type { Channel, ChannelClient, Item, Verdict } from './channel.ts'

const DATA_SOURCE_NAME = 'Store catalog'
const PARALLEL_REQUESTS = 10

const callGoogle = <Answer>({ backend, storeId }: Channel, path: string, request?: ProviderRequest) =>
  withAccessToken({ backend, storeId, provider: 'google_channel' }, (bearer) =>
    callProvider<Answer>(backend, 'google_merchant', path, { ...request, bearer }),
  )

export const dataSourcesPath = (accountId: string) => `/datasources/v1/accounts/${accountId}/dataSources`

/** The merchant's choice, else a source of our own, which is made on first use. */
async function dataSourceOf(channel: Channel): Promise<string> {
  // A chosen id is made into the full resource name here, so no request is needed.
  if (channel.dataSourceId) return `accounts/${channel.accountId}/dataSources/${channel.dataSourceId}`
  const path = dataSourcesPath(channel.accountId)
  const { dataSources } = await callGoogle<Sources.Schema$ListDataSourcesResponse>(channel, path)
  const json: Sources.Schema$DataSource = { displayName: DATA_SOURCE_NAME, primaryProductDataSource: {} }
  // Matched by display name, so that the source made by an earlier call is found again and no
  // second one is created.
  const source =
    dataSources?.find(({ displayName }) => displayName === DATA_SOURCE_NAME) ??
    (await callGoogle<Sources.Schema$DataSource>(channel, path, { json }))
  return source.name ?? ''
}

/** Every request that was started has ended when a failure is thrown. */
async function inParallel<One>(all: One[], work: (one: One) => Promise<unknown>) {
  // 25 entries go out as 10, 10 and 5. A group has to end before the next one starts, which keeps
  // this call at 10 open requests.
  for (let start = 0; start < all.length; start += PARALLEL_REQUESTS) {
    // Promise.all would reject at the first failure while the other requests went on, and what
    // they report could come after the caller has stored its verdicts.
    const results = await Promise.allSettled(all.slice(start, start + PARALLEL_REQUESTS).map(work))
    for (const result of results) if (result.status === 'rejected') throw result.reason
  }
}

function payloadOf(
  item: Item,
  { currency, feedLabel, contentLanguage }: Channel,
): Products.Schema$ProductInput {
  // Amounts are sent in millionths, as a string: 19.99 becomes "19990000". Rounding removes the
  // stray fraction that the multiplication can leave.
  const money = (amount: number) => ({
    amountMicros: String(Math.round(amount * 1e6)),
    currencyCode: currency,
  })
  // The list price is the regular one, and a sale price is added only below it: 8 against a list
  // price of 10 sends both, 10 against 10 sends no sale price.
  return {
    offerId: item.sku,
    feedLabel,
    contentLanguage,
    productAttributes: {
      title: item.name.slice(0, 150),
      description: item.description?.slice(0, 5000),
      link: item.link,
      imageLink: item.image ?? undefined,
      additionalImageLinks: item.gallery.slice(0, 10),
      availability: item.in_stock ? 'IN_STOCK' : 'OUT_OF_STOCK',
      price: money(item.list_price),
      salePrice: item.price < item.list_price ? money(item.price) : undefined,
      brand: item.brand ?? undefined,
      condition: item.condition.toUpperCase(),
      gtins: item.gtin ? [item.gtin] : undefined,
      mpn: item.mpn ?? undefined,
      identifierExists: Boolean(item.gtin || item.mpn),
      itemGroupId: item.has_variants ? item.product_id : undefined,
      googleProductCategory: item.google_category ?? undefined,
      productTypes: item.category ? [item.category] : undefined,
    },
    customAttributes: item.details,
  }
}

const verdictOf = ({ offerId, productStatus }: Products.Schema$Product): Verdict => {
  // Issues of another severity don't count, so a product that has only those passes.
  const faults = (productStatus?.itemLevelIssues ?? []).filter(({ severity }) => severity === 'DISAPPROVED')
  // An issue is listed once for each place where the product would be shown.
  const errors = new Map(
    faults.map(({ code, attribute, description, detail }) => [
      `${code} ${attribute}`,
      {
        code: code ?? 'disapproved',
        field: attribute ?? undefined,
        message: detail || description || 'Disapproved by Google',
      },
    ]),
  )
  // The key is left out when nothing is wrong, because the queries that store verdicts take any
  // errors value, even an empty list, for a rejection.
  return { sku: offerId ?? '', ...(errors.size > 0 && { errors: [...errors.values()] }) }
}

async function removeListing(channel: Channel, id: string, query: ProviderRequest['query']) {
  const path = `/products/v1/accounts/${channel.accountId}/productInputs/${id}`
  try {
    await callGoogle(channel, path, { method: 'DELETE', query })
  } catch (error) {
    // Already gone is as good as removed, so a withdrawal can be repeated after it failed halfway.
    if (!hasProviderStatus(error, 404)) throw error
  }
}

export const google: ChannelClient = {
  batchSize: 100,
  imageField: 'imageLink',
  payloadOf,
  async push(channel, items, report) {
    const query = { dataSource: await dataSourceOf(channel) }
    const path = `/products/v1/accounts/${channel.accountId}/productInputs:insert`
    await inParallel(items, async (item) => {
      // Encoded, because a SKU may hold a slash or a tilde.
      const name = `${channel.contentLanguage}~${channel.feedLabel}~${item.sku}`
      // Derived from language, feed label and SKU, so a repeated push gives the same id, and a
      // change of country or language gives a new one.
      const listingId = Buffer.from(name).toString('base64url')
      try {
        // The new listing goes in before the former one is removed, so a refused insert leaves the
        // old one in place.
        await callGoogle(channel, path, { query, json: payloadOf(item, channel) })
        // The one for the former country or language would go on showing its old price. An extension's have the SKU as id.
        if (item.listing_id && ![listingId, item.sku].includes(item.listing_id))
          await removeListing(channel, item.listing_id, query)
        // Reported after the removal, because the stored listing id is then replaced and the
        // former listing could no longer be found.
        report({ sku: item.sku, listingId })
      } catch (error) {
        // Only a 400 is put down to the item. Other failures are thrown, and the item stays
        // without a verdict.
        if (!hasProviderStatus(error, 400)) throw error
        report({ sku: item.sku, errors: [{ code: 'refused', message: error.message }] })
      }
    })
  },
  async review(channel, pageToken) {
    const path = `/products/v1/accounts/${channel.accountId}/products`
    const query = { pageSize: '250', ...(pageToken && { pageToken }) }
    const page = await callGoogle<Products.Schema$ListProductsResponse>(channel, path, { query })
    // An account may hold other shops' products, and one product once for each country.
    const ownProducts = (page.products ?? []).filter(
      (one) => one.feedLabel === channel.feedLabel && one.contentLanguage === channel.contentLanguage,
    )
    // A page can give no verdicts and still have a successor, so callers have to go by `next`.
    return { verdicts: ownProducts.map(verdictOf), next: page.nextPageToken ?? undefined }
  },
  async withdraw(channel, listingIds) {
    const query = { dataSource: await dataSourceOf(channel) }
    await inParallel(listingIds, (id) => removeListing(channel, id, query))
  },
}
