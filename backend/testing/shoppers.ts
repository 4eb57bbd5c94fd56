/*
 * Sets up what marketplace tests start from: a shopper with a session, a store that sells online,
 * products on sale and a browser storage. A store from `openSellingShop` gives `listProduct` its
 * id, and the listings are read back from the marketplace view. Random parts in emails and shop
 * names allow repeated calls on one database.
 */
import { randomUUID } from 'node:crypto'
import { vi } from 'vitest'
import type { Database } from '../../src/foundation/backend/database.ts'
import { addAccount } from '../server/auth/accounts.ts'
import type { TestBackend } from './backend.ts'
import { addProduct } from './past-sales.ts'
import { openShop, type Shop, sessionToken } from './shops.ts'

type Listing = Database['public']['Views']['marketplace_products_view']['Row']

/** A signed-up user who has no shopper profile yet. */
export async function addShopper(backend: TestBackend, metadata: Record<string, unknown> = {}) {
  const email = `${randomUUID()}@shoppers.test`
  const userId = await addAccount(backend.database, { email, passwordHash: null, metadata })
  // The session is written directly, so the account works without a password.
  return { email, token: await sessionToken(backend, userId) }
}

export async function openSellingShop(backend: TestBackend): Promise<Shop> {
  const shop = await openShop(backend, `Shop${randomUUID().slice(0, 8)}`)
  await backend.database.query(
    `update stores set online_store_enabled = true, currency = 'KES' where id = $1`,
    [shop.id],
  )
  return shop
}

/** A product on sale in two variants, five of each: the default at 100 and a larger one at 150. */
export async function listProduct(backend: TestBackend, storeId: string, name: string) {
  const variants = [
    { name: 'Small', price: 100, cost: 40, stock: 5 },
    { name: 'Large', price: 150, cost: 60, stock: 5 },
  ]
  const productId = (await addProduct(backend, storeId, { name, variants }))[0]?.productId
  await backend.database.query('update products set is_online_enabled = true where id = $1', [productId])
  // The order by price decides which row is called small: 100 comes before 150. Prices that
  // reverse this would swap the two names.
  const [small, large] = await backend.database.query<{ listing: Listing }>(
    'select to_jsonb(v) as listing from marketplace_products_view v where product_id = $1 order by final_price',
    [productId],
  )
  if (!small || !large) throw new Error(`${name} is not on sale.`)
  return { small: small.listing, large: large.listing }
}

/** An empty local storage, for a guest's cart and wishlist. */
export function stubLocalStorage(): void {
  // Each call starts with a new map, so nothing carries over from an earlier stub. Only the three
  // methods below exist; `clear` and `length` don't.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
}
