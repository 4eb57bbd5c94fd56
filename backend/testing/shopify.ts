/*
 * Imitates the token endpoint and the GraphQL Admin API of one Shopify shop. Each token grant
 * raises `grants`, and GraphQL accepts only the access token with the current number, then picks
 * an operation by the name in the query. The operations read and change a single `shop` object,
 * which is also what the caller gets, so a test can alter stock, scopes or currency between
 * requests. Writes to stock compare the expected level first and remember their keys, so that a
 * repeated request is not applied twice.
 */
import { createHmac } from 'node:crypto'
import type { FetchResponseBody } from '@shopify/admin-api-client'
import type { ShopifyVariant } from '../server/shopify/catalogue.ts'
import { OAUTH_APPS } from './oauth.ts'
import { openStandIn } from './stand-in.ts'

export const LOCATIONS = [
  { id: 'gid://shopify/Location/1', name: 'Shop floor' },
  { id: 'gid://shopify/Location/2', name: 'Warehouse' },
] as const

/**
 * Shopify uses hex for the query of a redirect and base64 for the header of a webhook. The text
 * must be sent exactly as signed, since a changed byte gives another digest.
 */
export const signedByShopify = (text: string, encoding: 'hex' | 'base64') =>
  createHmac('sha256', OAUTH_APPS.SHOPIFY_CLIENT_SECRET ?? '')
    .update(text)
    .digest(encoding)

/**
 * Combines the variables of all operations, so a single request carries only some of them. The
 * JSON is cast to this type without a check.
 */
interface Request {
  query: string
  variables: {
    location: string
    ids: string[]
    after: string | null
    key: string
    input: {
      quantities: [
        Record<string, unknown> & { locationId: string; quantity: number; changeFromQuantity: number },
      ]
    }
  }
}

/** GraphQL refuses a request whose input has any other. */
const QUANTITY_FIELDS = new Set(['inventoryItemId', 'locationId', 'quantity', 'changeFromQuantity'])

/** A shop with one product, TEA-1, which is inventory item 1. */
export async function openShopify() {
  const shop = {
    levels: { [LOCATIONS[0].id]: 10, [LOCATIONS[1].id]: 40 } as Record<string, number>,
    scopes: ['read_products', 'read_locations', 'write_inventory'],
    /** The next write is applied, and answered with this. */
    nextAnswer: null as Response | null,
    currency: 'KES',
    /** Of TEA-1. */
    handle: 'tea',
    isTracked: true,
    /** Further untracked products, each on a page of its own. */
    more: [] as { sku: string; handle: string; status?: string; barcode?: string }[],
    /** Seconds that a token lasts. */
    tokenLife: 3600,
    /** Each grant replaces both tokens. */
    grants: 0,
  }
  const handledKeys = new Set<string>()
  // A location without an entry in `levels` gives a null level, while a stock of 0 still gives a
  // level. Hence the comparison with undefined.
  const itemAt = (location: string) => {
    const quantity = shop.levels[location]
    return {
      id: 'gid://shopify/InventoryItem/1',
      tracked: shop.isTracked,
      inventoryLevel: quantity === undefined ? null : { quantities: [{ quantity }] },
    }
  }
  // Builds new objects at each call, so `Variants` can overwrite fields without changing later
  // answers.
  const variantAt = (location: string): ShopifyVariant => ({
    id: 'gid://shopify/ProductVariant/1',
    sku: 'TEA-1',
    title: 'Default Title',
    price: '5.00',
    barcode: null,
    selectedOptions: [],
    inventoryItem: { ...itemAt(location), unitCost: { amount: '2.0' }, measurement: { weight: null } },
    product: {
      id: 'gid://shopify/Product/1',
      handle: shop.handle,
      title: 'Tea',
      descriptionHtml: '<p>Black</p>',
      vendor: 'Kericho',
      productType: 'Leaf',
      tags: [],
      status: 'ACTIVE',
      featuredMedia: null,
    },
  })
  const operations: Record<string, (variables: Request['variables']) => object> = {
    Grants: () => ({
      shop: { name: 'Tea shop' },
      currentAppInstallation: { accessScopes: shop.scopes.map((handle) => ({ handle })) },
    }),
    Locations: () => ({ locations: { nodes: LOCATIONS } }),
    Subscribe: () => ({ webhookSubscriptionCreate: { userErrors: [] } }),
    Variants({ location, after }) {
      // A null cursor becomes page 0, which is TEA-1; page 1 is `more[0]`. With two further
      // products the cursors run null, `1`, `2`, and the last page reports no next one because 2
      // is not below 2.
      const page = Number(after)
      const variant = variantAt(location)
      const additional = shop.more[page - 1]
      if (additional) {
        const { sku, handle, status = 'ACTIVE', barcode = null } = additional
        // Only these fields are replaced. The rest, such as the price and the inventory level,
        // stays that of TEA-1.
        Object.assign(variant, { sku, barcode })
        Object.assign(variant.inventoryItem, { id: `gid://shopify/InventoryItem/${sku}`, tracked: false })
        Object.assign(variant.product, { id: sku, title: sku, handle, status })
      }
      const pageInfo = { hasNextPage: page < shop.more.length, endCursor: String(page + 1) }
      return { shop: { currencyCode: shop.currency }, productVariants: { pageInfo, nodes: [variant] } }
    },
    // The answer keeps the order and length of `ids`, with null for an item that isn't TEA-1's.
    Levels: ({ location, ids }) => ({
      nodes: ids.map((id) => (id === itemAt(location).id ? itemAt(location) : null)),
    }),
    Track({ location }) {
      shop.isTracked = true
      return { inventoryItemUpdate: { inventoryItem: itemAt(location) } }
    },
    SetQuantity({ key, input }) {
      const [{ locationId, quantity, changeFromQuantity }] = input.quantities
      // Comes before the comparison of levels. After a write from 10 to 8, its repetition would
      // find 8 instead of 10 and be called stale, though it had succeeded.
      if (handledKeys.has(key)) return { inventorySetQuantities: { userErrors: [] } }
      if (shop.levels[locationId] !== changeFromQuantity)
        return {
          inventorySetQuantities: { userErrors: [{ code: 'CHANGE_FROM_QUANTITY_STALE', message: 'Stale' }] },
        }
      shop.levels[locationId] = quantity
      // Recorded only after the write, so a key that was refused as stale can be used again.
      handledKeys.add(key)
      return { inventorySetQuantities: { userErrors: [] } }
    },
  }
  const standIn = await openStandIn({
    'POST /admin/oauth/access_token': ({ form }) => {
      // An authorization code is always accepted, a refresh token only if it is the latest. After
      // the first grant that is `SECRET-refresh-1`; using it makes the count 2, and
      // `SECRET-token-1` then gets 401.
      if (!form.code && form.refresh_token !== `SECRET-refresh-${shop.grants}`)
        return Response.json({ error: 'invalid_grant' }, { status: 400 })
      shop.grants++
      return {
        access_token: `SECRET-token-${shop.grants}`,
        refresh_token: `SECRET-refresh-${shop.grants}`,
        expires_in: shop.tokenLife,
      }
    },
    'POST /admin/api/:version/graphql.json': ({ json, headers }) => {
      if (headers['x-shopify-access-token'] !== `SECRET-token-${shop.grants}`)
        return new Response(null, { status: 401 })
      const { query, variables } = json as Request
      // `mutation SetQuantity($key: String!)` gives `SetQuantity`. A name without an operation
      // leads to an answer without data.
      const name = query.match(/^\w+ (\w+)/)?.[1] ?? ''
      // Checked before the operation runs, so a refused input leaves the stock untouched.
      const unknown = Object.keys(variables.input?.quantities[0] ?? {}).find(
        (field) => !QUANTITY_FIELDS.has(field),
      )
      if (unknown)
        return {
          errors: [{ message: `Variable $input was provided invalid value for quantities.0.${unknown}` }],
        }
      // The operation runs before `nextAnswer` is considered, so the stock has changed even if the
      // caller is told of a failure. A retry with the same key then succeeds without a second
      // change.
      const data = operations[name]?.(variables)
      if (name !== 'SetQuantity' || !shop.nextAnswer) return { data } satisfies FetchResponseBody
      const answer = shop.nextAnswer
      // Cleared because it serves one write, and the body of a `Response` can be read only once.
      shop.nextAnswer = null
      return answer
    },
  })
  // Returns the same `shop` object that the routes read. A copy would cut tests off from later
  // changes.
  return Object.assign(shop, standIn)
}
