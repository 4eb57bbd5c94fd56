import { randomUUID } from 'node:crypto'
import type { Backend } from '../backend.ts'
import type { Source } from '../feeds/source.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { availableOf, callSourceShop, INVENTORY_ITEM_FIELDS, type InventoryItem } from './source.ts'

const BATCH_SIZE = 50

const LEVELS = `query Levels($ids: [ID!]!, $location: ID!) { nodes(ids: $ids) { ... on InventoryItem { ${INVENTORY_ITEM_FIELDS} } } }`
const SET_QUANTITY = `mutation SetQuantity($input: InventorySetQuantitiesInput!, $key: String!) {
  inventorySetQuantities(input: $input) @idempotent(key: $key) { userErrors { code message } }
}`
const TRACK = `mutation Track($id: ID!, $location: ID!) {
  inventoryItemUpdate(id: $id, input: { tracked: true }) { inventoryItem { ${INVENTORY_ITEM_FIELDS} } }
}`

interface Write {
  key: string
  from: number
  to: number
}

interface Link {
  variant_id: string
  inventory_item_id: string
  sending: Write | null
  is_uncounted: boolean
  left_location_id: string | null
}

/** Compare-and-set, so that a sale in the shop since the count was read is not overwritten. Returns a refusal. */
async function setQuantity(
  backend: Backend,
  source: Source,
  {
    key,
    from,
    to,
    inventoryItemId,
    locationId,
  }: Write & { inventoryItemId: string; locationId: string | null },
) {
  const [refusal] = await callSourceShop<{
    inventorySetQuantities: { userErrors: { code?: string; message: string }[] }
  }>(backend, source, SET_QUANTITY, {
    key,
    input: {
      name: 'available',
      reason: 'correction',
      // Named one by one: a stored write holds more, and Shopify refuses a field that it doesn't know.
      quantities: [{ inventoryItemId, locationId, quantity: to, changeFromQuantity: from }],
    },
  }).then(
    (answer) => answer.inventorySetQuantities.userErrors,
    (error: unknown) => {
      if (error instanceof ProviderError && !error.isTemporary)
        return [{ code: undefined, message: error.message }]
      throw error
    },
  )
  return refusal
}

async function send(backend: Backend, source: Source, link: Link, write: Write) {
  const place = { inventoryItemId: link.inventory_item_id, locationId: source.synced_location_id }
  const refusal = await setQuantity(backend, source, { ...write, ...place })
  if (refusal?.code === 'IDEMPOTENCY_CONCURRENT_REQUEST')
    throw new ProviderError('provider_unreachable', refusal.message)
  await backend.database.query('select app.settle_shopify_write($1, $2, $3)', [
    link.variant_id,
    refusal?.code === 'CHANGE_FROM_QUANTITY_STALE',
    refusal?.message ?? null,
  ])
}

/**
 * Takes away the count at a location that is no longer synced; what it lacks of the count last agreed on has been sold. A
 * sale at this very moment is left to the next run.
 */
async function leaveLocation(backend: Backend, source: Source, link: Link, locationId: string) {
  const { nodes } = await callSourceShop<{ nodes: (InventoryItem | null)[] }>(backend, source, LEVELS, {
    ids: [link.inventory_item_id],
    location: locationId,
  })
  // A location that has been closed since says nothing of sales.
  const from = nodes[0]?.inventoryLevel?.quantities[0]?.quantity ?? null
  // Before the write: were its answer lost, the next run would take the empty location for sold out.
  await backend.database.query(
    `update app.shopify_stock set agreed = agreed + coalesce(left_agreed - greatest($2::integer, 0), 0), left_agreed = null
     where variant_id = $1 and $2::integer is not null`,
    [link.variant_id, from],
  )
  if (from !== null && from > 0) {
    const write = { key: randomUUID(), from, to: 0, inventoryItemId: link.inventory_item_id, locationId }
    const refusal = await setQuantity(backend, source, write)
    if (refusal?.code === 'CHANGE_FROM_QUANTITY_STALE') {
      await backend.database.query('update app.shopify_stock set left_agreed = $2 where variant_id = $1', [
        link.variant_id,
        from,
      ])
      return
    }
  }
  await backend.database.query(
    'update app.shopify_stock set left_location_id = null, left_agreed = null where variant_id = $1',
    [link.variant_id],
  )
}

/** What the sales channel made is sold without end in the shop until Shopify is told to count it. */
function startCounting(backend: Backend, source: Source, item: InventoryItem): Promise<InventoryItem | null> {
  return callSourceShop<{ inventoryItemUpdate: { inventoryItem: InventoryItem | null } }>(
    backend,
    source,
    TRACK,
    { id: item.id, location: source.synced_location_id },
  ).then(
    (answer) => answer.inventoryItemUpdate.inventoryItem,
    (error: unknown) => {
      // The other products' stock must not wait for it.
      if (error instanceof ProviderError && !error.isTemporary) return item
      throw error
    },
  )
}

/** Brings a batch of due variants in step, both ways. Returns whether there were any. */
export async function syncStock(backend: Backend, source: Source): Promise<boolean> {
  const { database } = backend
  const links = await database.query<Link>(
    `select variant_id, inventory_item_id, sending, is_uncounted, left_location_id from app.shopify_stock
     where source_id = $1 and is_due
     order by origin is null, awaits_echo desc limit ${BATCH_SIZE}`,
    [source.id],
  )
  if (!links.length) return false
  for (const link of links) if (link.sending) await send(backend, source, link, link.sending)
  const { nodes } = await callSourceShop<{ nodes: (InventoryItem | null)[] }>(backend, source, LEVELS, {
    ids: links.map((link) => link.inventory_item_id),
    location: source.synced_location_id,
  })
  for (const [at, link] of links.entries()) {
    if (link.left_location_id && !source.needs_write_inventory)
      await leaveLocation(backend, source, link, link.left_location_id)
    let item = nodes[at]
    if (link.is_uncounted && item?.inventoryLevel && !item.tracked && !source.needs_write_inventory) {
      // What is left of an earlier count there is no delivery.
      await database.query(
        'update app.shopify_stock set agreed = greatest($2::integer, 0) where variant_id = $1',
        [link.variant_id, item.inventoryLevel.quantities[0]?.quantity ?? 0],
      )
      item = await startCounting(backend, source, item)
    }
    const [turn] = await database.query<{ owed: Write | null }>(
      'select app.take_shopify_count($1, $2, $3) as owed',
      [link.variant_id, availableOf(item) ?? null, !source.needs_write_inventory],
    )
    if (turn?.owed) await send(backend, source, link, turn.owed)
  }
  return true
}
