/*
 * Downloads a feed and turns it into a list of records. fetchFeed settles the address, then either
 * hands one download to parseFeed or, for the format shopify_json, walks through the pages of a
 * shop's public list and renames the fields of each product. A bad address or a failed status ends
 * in brokenFeed, whereas a currency that can't be found is left undefined.
 */
import { decodeText } from '../../../src/foundation/files/decode-text.ts'
import type { Backend } from '../backend.ts'
import { asText, type Fields, isRecord } from '../json.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { brokenFeed, parseFeed } from './parse-feed.ts'

const SHOPIFY_PAGE_SIZE = 250
/** Shopify serves no more of its public list. */
const SHOPIFY_PAGES = 100

async function download(backend: Backend, address: string): Promise<string> {
  const response = await guardedFetch(backend, address, { maxBytes: 50_000_000, timeoutMs: 60_000 })
  if (!response.ok) throw brokenFeed(`The feed's address answered with status ${response.status}.`)
  return decodeText(await response.arrayBuffer())
}

const recordsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : [])

function fromPublicProduct(product: Fields): Fields {
  const options = recordsIn(product.options)
  // A variant without an SKU gets one from its id, so 42 becomes SHOPIFY-42. Options are matched
  // by position: with options named Size and Color, option1 "M" and option2 "Red" become {Size:
  // "M", Color: "Red"}.
  return {
    item_group_id: product.id,
    name: product.title,
    description: product.body_html,
    brand: product.vendor,
    subcategory: product.product_type,
    tags: product.tags,
    image: product.images,
    variants: recordsIn(product.variants).map((variant) => ({
      sku: asText(variant.sku).trim() || (variant.id && `SHOPIFY-${asText(variant.id)}`),
      price: variant.price,
      barcode: variant.barcode,
      grams: variant.grams || undefined,
      available: variant.available,
      image: variant.featured_image,
      ...(variant.title !== 'Default Title' && {
        name: variant.title,
        variant_attributes: Object.fromEntries(
          options.map(({ name }, at) => [name, variant[`option${at + 1}`]]),
        ),
      }),
    })),
  }
}

/** What the shop sells in: its list of products names no currency, the visitor's empty cart does. */
async function currencyOfShop(backend: Backend, shop: URL): Promise<string | undefined> {
  try {
    // The leading slash replaces the path of the list, and its limit and page go with it.
    const cart: unknown = JSON.parse(await download(backend, new URL('/cart.js', shop).href))
    return isRecord(cart) ? asText(cart.currency) : undefined
  } catch {
    return undefined
  }
}

async function fetchPublicShopifyList(backend: Backend, address: string): Promise<Fields[]> {
  const url = new URL(address)
  if (url.pathname === '/') url.pathname = '/products.json'
  url.searchParams.set('limit', String(SHOPIFY_PAGE_SIZE))
  // Keyed by id, so a product that turns up on two pages is kept once, in its later form. One
  // without an id is its own key and counts as new.
  const products = new Map<unknown, Fields>()
  for (let page = 1; page <= SHOPIFY_PAGES; page++) {
    url.searchParams.set('page', String(page))
    const pageProducts = recordsIn(await parseFeed(await download(backend, url.href), 'json'))
    const before = products.size
    for (const product of pageProducts) products.set(product.id ?? product, fromPublicProduct(product))
    // A saved copy of the list answers every page alike.
    if (pageProducts.length < SHOPIFY_PAGE_SIZE || products.size === before) break
  }
  const feed_currency = await currencyOfShop(backend, url)
  return [...products.values()].map((product) => ({ ...product, feed_currency }))
}

/** The records of a feed. Prices and stock don't travel in the clear: an http address is asked over https. */
export async function fetchFeed(
  backend: Backend,
  feedUrl: string | null,
  format: string,
): Promise<unknown[]> {
  // A missing address becomes an empty text, which the next line refuses.
  const address = feedUrl?.trim().replace(/^http:/i, 'https:') ?? ''
  if (!URL.canParse(address)) throw brokenFeed("The feed's address is not a web address.")
  if (format === 'shopify_json') return fetchPublicShopifyList(backend, address)
  return parseFeed(await download(backend, address), format)
}
