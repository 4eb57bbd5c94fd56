import type { KeyEnvironment } from '../settings/api-key-format.ts'

export interface ConnectAuthorizeRequest {
  client: { client_id: string; name: string; logo_url?: string }
  request: {
    redirect_uri: string
    scopes: string[]
    environment?: KeyEnvironment
    receives_webhooks?: boolean
  }
}

export interface ConnectTokenResponse {
  sk: string
  pk: string
  pair_id: string
  store_id: string
  environment: KeyEnvironment
  scopes: string[]
  client_id: string
  /** Only for a client that has a webhook. */
  webhook_signing_secret?: string
}

/** A scope that isn't listed takes the secret key. */
export const CONNECT_SCOPE_KEY_TYPES: { scope: string; keyType: 'pk or sk' | 'sk only'; grants: string }[] = [
  { scope: 'read', keyType: 'pk or sk', grants: 'Products, inventory, pricing, categories' },
  { scope: 'write', keyType: 'sk only', grants: 'Create/update products and inventory' },
  { scope: 'orders:read', keyType: 'sk only', grants: 'Read order history and status' },
  { scope: 'orders:write', keyType: 'sk only', grants: 'Create and update orders' },
  { scope: 'customers:read', keyType: 'sk only', grants: 'Read customer profiles and RFM data' },
  { scope: 'customers:write', keyType: 'sk only', grants: 'Create and update customer records' },
  { scope: 'payments:read', keyType: 'sk only', grants: 'Read payment status and transaction history' },
  { scope: 'cart:write', keyType: 'pk or sk', grants: 'Add/remove cart items (browser-safe)' },
  { scope: 'cms:read', keyType: 'pk or sk', grants: 'Read blog posts and lookbooks' },
  { scope: 'shipping:read', keyType: 'pk or sk', grants: 'Read delivery zones and rates' },
  { scope: 'pricing:read', keyType: 'pk or sk', grants: 'Read dynamic pricing rules' },
]

export const isPublishableScope = (value: string) =>
  CONNECT_SCOPE_KEY_TYPES.some(({ scope, keyType }) => scope === value && keyType === 'pk or sk')

/** The addresses that take a connected app's keys, with the scope that each asks for. */
export const API_ADDRESSES = [
  {
    method: 'POST',
    path: '/v1/ingest/products',
    scope: 'write',
    does: 'Creates products, and updates those whose SKU the store has',
    example: { products: [{ sku: 'TEA-250', name: 'Breakfast tea', price: 4.5, stock: 12 }] },
  },
]

/** In one request. */
export const MOST_PUSHED_PRODUCTS = 5000

/** Each of these scopes lets webhooks carry the events of its subject. */
export const ORDER_EVENT_SCOPES = ['orders:read', 'orders:write']
export const CATALOGUE_EVENT_SCOPES = ['read', 'write', 'products:read']

/** What a granted scope does today. Those without either are kept for addresses to come. */
export function effectOfScope(scope: string): 'address' | 'events' | 'none' {
  if (API_ADDRESSES.some((address) => address.scope === scope)) return 'address'
  return [...ORDER_EVENT_SCOPES, ...CATALOGUE_EVENT_SCOPES].includes(scope) ? 'events' : 'none'
}

const NOT_SERVED = {
  address: '',
  events: '. No address yet: webhooks carry the events',
  none: '. No address serves it yet',
}

/** What a scope grants, for a developer who chooses it, with what it doesn't do yet. */
export function describeGrant(scope: string, grants: string, hasWebhooks = true): string {
  const effect = effectOfScope(scope)
  return `${grants}${NOT_SERVED[effect === 'events' && !hasWebhooks ? 'none' : effect]}`
}
