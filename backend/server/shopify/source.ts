/*
 * Finds a store's Shopify source and sends queries to the shop whose domain its `feed_url` holds.
 * A query that embeds `INVENTORY_ITEM_FIELDS` must declare `$location`, and its items then have
 * the shape of `InventoryItem`. `availableOf` turns such an item into one count.
 */
import type { Backend } from '../backend.ts'
import type { Source } from '../feeds/source.ts'
import { expire, NotConnected } from '../oauth/connection.ts'
import { callShopify } from './client.ts'

export async function findShopifySource({ database }: Backend, storeId: string): Promise<Source | undefined> {
  const [source] = await database.query<Source>(
    `select * from merchant_ingestion_sources where store_id = $1 and source_type = 'shopify_pull'`,
    [storeId],
  )
  return source
}

/** Asks a source's shop. A lost sign-in marks the source for reconnecting and tells the store. */
export function callSourceShop<Data>(
  backend: Backend,
  source: Source,
  query: string,
  variables?: object,
): Promise<Data> {
  const account = { backend, storeId: source.store_id, shop: source.feed_url ?? '' }
  return callShopify<Data>(account, query, variables).catch(async (error: unknown) => {
    // What `expire` returns is thrown in place of a `NotConnected`. Other errors pass unchanged,
    // so that `stock.ts` can still tell temporary ones from refusals.
    throw error instanceof NotConnected ? await expire({ ...account, provider: 'shopify' }) : error
  })
}

export interface InventoryItem {
  id: string
  tracked: boolean
  inventoryLevel: { quantities: { quantity: number }[] } | null
}

export const INVENTORY_ITEM_FIELDS =
  'id tracked inventoryLevel(locationId: $location) { quantities(names: ["available"]) { quantity } }'

/** Undefined where Shopify doesn't count the item at the synced location. */
export const availableOf = (item: InventoryItem | null | undefined) =>
  item?.tracked ? item.inventoryLevel?.quantities[0]?.quantity : undefined
