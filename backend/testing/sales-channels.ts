/*
 * Plays the consent, token and product endpoints of Google, Meta and Shopify on one loopback
 * server. The channels share a single `listings` map, so the same SKU sent through two of them
 * leaves one entry, the later. Tests receive the live collections: adding a SKU to `disapproved`
 * or a variant to `shopsOwn` changes the next answer. A banned title is refused when the product
 * is sent, whereas `disapproved` shows only when Google's or Meta's products are read back.
 */
import { createHmac } from 'node:crypto'
import type {
  merchantapi_products_v1 as Products,
  merchantapi_datasources_v1 as Sources,
} from '@googleapis/merchantapi'
import type { BatchAnswer, ReviewedItem } from '../server/channels/meta.ts'
import { OAUTH_APPS, tokenIssuer } from './oauth.ts'
import { openStandIn } from './stand-in.ts'

export const CHANNEL_HOSTS = [
  'google_consent',
  'google_merchant',
  'google_token',
  'meta',
  'meta_consent',
  'shopify',
] as const
/**
 * Serves as both the Google account and the Meta catalogue. Another id gets 403 from Google's list
 * of data sources and 400 from Meta's lookup.
 */
export const ACCOUNT_ID = '4711'
export const SHOP = 'corner.myshopify.com'
/** Every channel refuses a product whose title holds this word. */
const BANNED = /replica/i
export const REFUSAL = 'Counterfeit goods are not allowed'

/** The query with which Shopify sends a merchant back. */
export function shopifyReturn(state: string): Record<string, string> {
  // The signature covers these four parameters as an encoded query string in alphabetical order,
  // the order in which Shopify signs them. `hmac` is added afterwards because it can't be part of
  // what it signs.
  const signedParams = { code: 'SECRET-code', shop: SHOP, state, timestamp: '1700000000' }
  const hmac = createHmac('sha256', OAUTH_APPS.SHOPIFY_CLIENT_SECRET ?? '').update(
    String(new URLSearchParams(signedParams)),
  )
  return { ...signedParams, hmac: hmac.digest('hex') }
}

/** Merchant Center, a Meta catalogue and a Shopify shop; `listings` holds what they were sent, by SKU. */
export async function openChannels() {
  const issuer = tokenIssuer()
  const listings = new Map<string, unknown>()
  const dataSources: Sources.Schema$DataSource[] = []
  /** Variants that the shop has made itself. */
  const shopsOwn: { id: string; sku: string; product: { id: string; handle: string } }[] = []
  // Does nothing until a test replaces it. The route looks it up on this object at each call, so
  // the replacement has to be assigned to `shop.onListed`.
  const shop = { onListed() {} }
  /** What Google or Meta refuses after it has taken the product, by SKU. */
  const disapproved = new Set<string>()
  const refuse = (status: number, message: string) => Response.json({ error: { message } }, { status })

  const standIn = await openStandIn({
    'GET /o/oauth2/v2/auth': ({ query }) =>
      Response.redirect(
        `${query.redirect_uri}?${new URLSearchParams({ code: 'SECRET-code', state: query.state ?? '' })}`,
      ),
    'POST /token': issuer.grant,
    'POST /revoke': issuer.revokeAll,
    'GET /datasources/v1/accounts/:id/dataSources': (request, { id }) => {
      if (!issuer.accepts(request)) return refuse(401, 'Invalid credentials.')
      return id === ACCOUNT_ID
        ? ({ dataSources } satisfies Sources.Schema$ListDataSourcesResponse)
        : refuse(403, 'The caller does not have access to the account.')
    },
    'POST /datasources/v1/accounts/:id/dataSources': ({ json }, { id }) => {
      // `name` comes after the spread so that it wins over one in the body. The first source of
      // account 4711 becomes `accounts/4711/dataSources/1`.
      dataSources.push({ ...Object(json), name: `accounts/${id}/dataSources/${dataSources.length + 1}` })
      return dataSources.at(-1)
    },
    'POST /products/v1/accounts/:id/:method': (request) => {
      const input: Products.Schema$ProductInput = Object(request.json)
      if (!issuer.accepts(request)) return refuse(401, 'Invalid credentials.')
      // Refused before anything is stored, so an earlier listing under the same SKU stays as it
      // was.
      if (BANNED.test(input.productAttributes?.title ?? '')) return refuse(400, REFUSAL)
      listings.set(input.offerId ?? '', input)
      return input
    },
    'GET /products/v1/accounts/:id/products': ({ query }) => {
      const all = [...listings.values()] as Products.Schema$ProductInput[]
      const start = Number(query.pageToken ?? 0)
      // A page holds one product, which makes callers follow the page tokens. Products in good
      // standing carry issues too, with severity `NOT_IMPACTED`, so a reader has to go by the
      // severity and not by the presence of an issue.
      const products = all.slice(start, start + 1).map(({ offerId, feedLabel, contentLanguage }) => ({
        offerId,
        feedLabel,
        contentLanguage,
        productStatus: {
          itemLevelIssues: ['SHOPPING_ADS', 'FREE_LISTINGS'].map((reportingContext) => ({
            reportingContext,
            code: 'policy',
            severity: disapproved.has(offerId ?? '') ? 'DISAPPROVED' : 'NOT_IMPACTED',
            description: REFUSAL,
          })),
        },
      }))
      // With two listings, the first page gives the token `1`; the second gives none, since 2 is
      // not below 2.
      const nextPageToken = start + 1 < all.length ? String(start + 1) : undefined
      return { products, nextPageToken } satisfies Products.Schema$ListProductsResponse
    },
    'DELETE /products/v1/accounts/:id/productInputs/:name': (_, { name = '' }) => {
      // The name is base64url of three parts: `en~KE~A-1` yields the feed label `KE` and the SKU
      // `A-1`.
      const [, feedLabel, sku = ''] = Buffer.from(name, 'base64url').toString().split('~')
      // A listing under another feed label survives. An unknown SKU changes nothing and is still
      // answered with status 200.
      if (Object(listings.get(sku)).feedLabel === feedLabel) listings.delete(sku)
    },

    'POST /v24.0/oauth/access_token': () => ({ access_token: 'SECRET-meta' }),
    'GET /v24.0/:id': (_, { id }) => (id === ACCOUNT_ID ? { id } : refuse(400, 'Unsupported get request.')),
    'GET /v24.0/:id/products': () => ({
      data: [...listings.keys()].map(
        (sku): ReviewedItem =>
          disapproved.has(sku)
            ? { retailer_id: sku, review_status: 'rejected', review_rejection_reasons: [REFUSAL] }
            : { retailer_id: sku, review_status: 'approved' },
      ),
    }),
    'POST /v24.0/:id/items_batch': ({ json }) => {
      // The batch as a whole succeeds even if some items are refused. Those are reported here one
      // by one, while the others are stored.
      const validation_status = []
      for (const { method, data } of Object(json).requests) {
        if (method === 'DELETE') listings.delete(data.id)
        else if (BANNED.test(data.title))
          validation_status.push({ retailer_id: data.id, errors: [{ message: REFUSAL }] })
        else listings.set(data.id, data)
      }
      return { handles: ['handle'], validation_status } satisfies BatchAnswer
    },

    'POST /admin/oauth/access_token': () => ({ access_token: 'SECRET-shopify' }),
    'POST /admin/api/:version/graphql.json': ({ json }) => {
      // Requests are told apart by their content: first this word in the query, then which
      // variables are present.
      if (Object(json).query.includes('currencyCode')) return { data: { result: { currencyCode: 'USD' } } }
      const { query, input, id } = Object(json).variables
      const answer = (result: object) => ({ data: { result: { userErrors: [], ...result } } })
      // Must precede the test for `input`: a search has no input either and would be taken for a
      // deletion.
      if (query) return answer({ nodes: shopsOwn })
      if (!input) listings.delete(id)
      if (!input) return answer({})
      if (BANNED.test(input.title))
        return answer({ userErrors: [{ field: ['input', 'title'], message: REFUSAL }] })
      // The first variant's SKU is the key and also the product id in the answer, which is why a
      // deletion can pass its `id` straight to `listings`.
      listings.set(input.variants[0].sku, input)
      // Runs once the listing is stored but before the answer leaves, so a test can step in
      // between. It isn't awaited.
      shop.onListed()
      return answer({ product: { id: input.variants[0].sku } })
    },
  })
  return { ...standIn, listings, disapproved, shop, shopsOwn, issuer }
}
