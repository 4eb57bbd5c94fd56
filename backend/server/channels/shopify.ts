/*
 * Writes catalogue items into a Shopify store as products, one product with one variant per item.
 * A push first compares currencies, then handles its items one by one: a SKU that the shop already
 * sells under another handle is only repriced or left alone, and other SKUs are created or updated
 * under a handle derived from the SKU. Withdrawing turns products into drafts and deletes nothing.
 */
import { escapeHtml } from '../../../src/foundation/text/html.ts'
import { HttpError } from '../edge-function.ts'
import { callShopify } from '../shopify/client.ts'
import { handleOf } from '../shopify/handle-of.ts'
import type { Channel, ChannelClient, Item, Verdict } from './channel.ts'

interface Written {
  product?: { id: string } | null
  userErrors: { field?: string[] | null; message: string }[]
}
interface Found {
  nodes: { id: string; sku: string; product: { id: string; handle: string } }[]
}

const RESULT = '{ product { id } userErrors { field message } }'
const CURRENCY = 'query { result: shop { currencyCode } }'
const FIND = `query ($query: String!) {
  result: productVariants(first: 10, query: $query) { nodes { id sku product { id handle } } } }`
/**
 * Identified by handle, so pushing a SKU again updates its product and makes no second one.
 */
const UPSERT = `mutation ($handle: String!, $input: ProductSetInput!) {
  result: productSet(identifier: { handle: $handle }, input: $input) ${RESULT} }`
const REPRICE = `mutation ($productId: ID!, $variants: [ProductVariantsBulkInput!]!) {
  result: productVariantsBulkUpdate(productId: $productId, variants: $variants) ${RESULT} }`
const UNPUBLISH = `mutation ($id: ID!) { result: productUpdate(product: { id: $id, status: DRAFT }) ${RESULT} }`

/**
 * The queries alias their root field to `result`, which lets this one function unwrap all their
 * answers.
 */
async function queryShop<Result>(
  { backend, storeId, accountId: shop }: Channel,
  query: string,
  variables: object,
) {
  return (await callShopify<{ result: Result }>({ backend, storeId, shop }, query, variables)).result
}

/**
 * A price of 8 with a list price of 10 gives "8" and a compare-at price of "10". Without a
 * discount null is sent, so that an earlier compare-at price is cleared.
 */
const pricesOf = ({ price, list_price }: Item) => ({
  price: String(price),
  compareAtPrice: price < list_price ? String(list_price) : null,
})

/**
 * Escaping comes first, or the inserted line breaks would be escaped too.
 */
const asHtml = (text: string) => escapeHtml(text).replaceAll('\n', '<br>')

function payloadOf(item: Item) {
  return {
    handle: handleOf(item.sku),
    title: item.name.slice(0, 255),
    descriptionHtml: asHtml(item.description ?? ''),
    vendor: item.brand,
    productType: item.category ?? undefined,
    status: item.in_stock ? 'ACTIVE' : 'DRAFT',
    files: [item.image, ...item.gallery].flatMap((url) =>
      url ? { originalSource: url, contentType: 'IMAGE' } : [],
    ),
    metafields: item.details.map(({ name, value }) => ({
      namespace: 'catalog',
      key: name,
      type: 'multi_line_text_field',
      value,
    })),
    productOptions: [{ name: 'Title', values: [{ name: 'Default Title' }] }],
    variants: [
      {
        optionValues: [{ optionName: 'Title', name: 'Default Title' }],
        sku: item.sku,
        barcode: item.gtin,
        ...pricesOf(item),
      },
    ],
  }
}

async function pushItem(channel: Channel, item: Item): Promise<Verdict> {
  const input = payloadOf(item)
  // Quoted as a JSON string, so that spaces or colons in a SKU don't break up the search term.
  const { nodes } = await queryShop<Found>(channel, FIND, { query: `sku:${JSON.stringify(item.sku)}` })
  // Setting a product that the shop made itself would delete its other variants, so only its price follows.
  const theirs = nodes.find(({ sku, product }) => sku === item.sku && product.handle !== input.handle)
  // The import would read the pushed price back, and the next push would discount it again.
  if (theirs && channel.isImportedFrom) return { sku: item.sku }
  const { product, userErrors } = theirs
    ? await queryShop<Written>(channel, REPRICE, {
        productId: theirs.product.id,
        variants: [{ id: theirs.id, ...pricesOf(item) }],
      })
    : await queryShop<Written>(channel, UPSERT, { handle: input.handle, input })
  // A product of the shop's own reports no listing id, because withdrawing would turn it into a
  // draft.
  if (userErrors.length === 0) return { sku: item.sku, listingId: theirs ? undefined : product?.id }
  // The field is a path, and its last part is kept: ["input", "title"] becomes "title".
  return {
    sku: item.sku,
    errors: userErrors.map(({ field, message }) => ({ code: 'refused', field: field?.at(-1), message })),
  }
}

export const shopify: ChannelClient = {
  batchSize: 25,
  imageField: 'image_url',
  payloadOf,
  async push(channel, items, report) {
    // A price carries no currency here: the shop reads it as its own.
    const { currencyCode } = await queryShop<{ currencyCode: string }>(channel, CURRENCY, {})
    // Checked before the first item is written, so a wrong currency changes nothing in the shop.
    if (currencyCode !== channel.currency)
      throw new HttpError(
        'invalid_settings',
        `The Shopify store sells in ${currencyCode}. Set this channel's currency to ${currencyCode}.`,
      )
    // One after another and in order, so if a call fails, the verdicts cover exactly the items
    // before it and the push can resume there.
    for (const item of items) report(await pushItem(channel, item))
  },
  async withdraw(channel, listingIds) {
    for (const id of listingIds) await queryShop(channel, UNPUBLISH, { id })
  },
}
