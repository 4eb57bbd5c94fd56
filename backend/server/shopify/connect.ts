import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { importJob } from '../feeds/feeds.jobs.ts'
import { DEFAULT_CATEGORY, requireSource } from '../feeds/source.ts'
import { connectorActions } from '../integrations/connector-actions.ts'
import { callShopify, type ShopifyAccount } from './client.ts'
import { finishShopifySignIn, startShopifySignIn } from './sign-in.ts'
import { findShopifySource } from './source.ts'

const GRANTS = `query Grants { shop { name } currentAppInstallation { accessScopes { handle } } }`
const LOCATIONS = `query Locations { locations(first: 250) { nodes { id name } } }`
const SUBSCRIBE = `mutation Subscribe($topic: WebhookSubscriptionTopic!, $uri: String!) {
  webhookSubscriptionCreate(topic: $topic, webhookSubscription: { uri: $uri }) { userErrors { message } }
}`

type Location = { id: string; name: string }

async function describeShop(account: ShopifyAccount) {
  const { shop, currentAppInstallation } = await callShopify<{
    shop: { name: string }
    currentAppInstallation: { accessScopes: { handle: string }[] }
  }>(account, GRANTS)
  const scopes = currentAppInstallation.accessScopes.map(({ handle }) => handle)
  const capabilities = {
    read_products: scopes.includes('read_products') || scopes.includes('write_products'),
    read_locations: scopes.includes('read_locations'),
    write_inventory: scopes.includes('write_inventory'),
  }
  const locations = capabilities.read_locations
    ? (await callShopify<{ locations: { nodes: Location[] } }>(account, LOCATIONS)).locations.nodes
    : []
  return { shop: shop.name, capabilities, locations }
}

/** Returns why Shopify won't send webhooks, if it won't. */
async function subscribe(account: ShopifyAccount): Promise<string | null> {
  const { publicUrl } = account.backend.settings
  for (const topic of ['INVENTORY_LEVELS_UPDATE', 'APP_UNINSTALLED']) {
    const answer = await callShopify<{ webhookSubscriptionCreate: { userErrors: { message: string }[] } }>(
      account,
      SUBSCRIBE,
      {
        topic,
        uri: `${publicUrl}/functions/v1/shopify-webhooks`,
      },
    )
    const refusal = answer.webhookSubscriptionCreate.userErrors.find(
      ({ message }) => !message.includes('already been taken'),
    )
    if (refusal) return `Shopify sends no live updates, so its stock is read hourly. ${refusal.message}`
  }
  return null
}

const callbackSchema = z.object({
  name: z.string().max(200).optional(),
  default_category: z.string().max(200).optional(),
  sync_frequency_hours: z.literal([3, 6, 12, 24]).optional(),
})

async function callback(call: EdgeCall, storeId: string) {
  const body = parseBody(call, callbackSchema)
  const account = await finishShopifySignIn(call, storeId)
  const { capabilities, locations } = await describeShop(account)
  const earlierSource = await findShopifySource(call.backend, storeId)
  const sameSource = earlierSource?.feed_url === account.shop ? earlierSource : undefined
  const location = locations.find(({ id }) => id === sameSource?.synced_location_id) ?? locations[0]
  if (!location)
    throw new HttpError(
      'no_location',
      'Shopify shows no location to sync. Grant read_locations and connect again.',
    )
  const warning = await subscribe(account)
  const sourceId = await call.backend.database.transaction(async (inside) => {
    if (earlierSource && !sameSource)
      await inside.query('delete from merchant_ingestion_sources where id = $1', [earlierSource.id])
    if (sameSource && sameSource.synced_location_id !== location.id)
      await inside.query('delete from app.shopify_stock where source_id = $1', [sameSource.id])
    const [source] = await inside.query<{ id: string }>(
      `insert into merchant_ingestion_sources (store_id, source_type, format, name, feed_url, field_mapping, sync_frequency_hours,
         needs_write_inventory, synced_location_id, synced_location_name, last_sync_error)
       values ($1, 'shopify_pull', 'shopify_json', $2, $3, jsonb_build_object('default_category', $4::text), $5, $6, $7, $8, $9)
       on conflict (store_id, source_type) where source_type <> 'feed_pull' do update set name = $2,
         field_mapping = excluded.field_mapping, sync_frequency_hours = $5, needs_write_inventory = $6,
         synced_location_id = $7, synced_location_name = $8, last_sync_error = $9
       returning id`,
      [
        storeId,
        body.name || `Shopify — ${account.shop}`,
        account.shop,
        body.default_category || sameSource?.field_mapping?.default_category || DEFAULT_CATEGORY,
        body.sync_frequency_hours ?? sameSource?.sync_frequency_hours ?? 24,
        !capabilities.write_inventory,
        location.id,
        location.name,
        warning,
      ],
    )
    // What was sold here while the connection was down is pushed now.
    await inside.query('update app.shopify_stock set is_stale = true where source_id = $1', [source?.id])
    await inside.query('select app.enqueue_shopify_stock($1)', [storeId])
    return source?.id
  })
  return { source_id: sourceId, synced_location_id: location.id, locations }
}

async function sourceOf(call: EdgeCall, storeId: string) {
  const { source_id } = parseBody(call, z.object({ source_id: z.guid() }))
  const source = await requireSource(call.backend, storeId, source_id)
  if (source.source_type !== 'shopify_pull')
    throw new HttpError('invalid_request', 'This source is not a Shopify store.')
  return { source, account: { backend: call.backend, storeId, shop: source.feed_url ?? '' } }
}

async function testConnection(call: EdgeCall, storeId: string) {
  const { account } = await sourceOf(call, storeId)
  try {
    const description = await describeShop(account)
    const ok = Object.values(description.capabilities).every(Boolean)
    return {
      ok,
      shop_domain: account.shop,
      ...description,
      ...(!ok && { error: 'Some permissions are missing.' }),
    }
  } catch (error) {
    if (error instanceof HttpError) return { ok: false, shop_domain: account.shop, error: error.message }
    throw error
  }
}

async function setSyncedLocation(call: EdgeCall, storeId: string) {
  const { source, account } = await sourceOf(call, storeId)
  const location = (await describeShop(account)).locations.find(({ id }) => id === call.body.location_id)
  if (!location) throw new HttpError('invalid_request', 'The shop has no such location.')
  if (location.id === source.synced_location_id) return
  await call.backend.database.transaction(async (inside) => {
    await inside.query(
      'update merchant_ingestion_sources set synced_location_id = $2, synced_location_name = $3 where id = $1',
      [source.id, location.id, location.name],
    )
    // The counts of the old location say nothing of the new one: an import pairs the variants afresh.
    const droppedRows = await inside.query(
      'update app.shopify_stock set source_id = null, location_id = $2 where source_id = $1 returning 1',
      [source.id, source.synced_location_id],
    )
    if (droppedRows.length)
      await importJob.enqueue(inside, { sourceId: source.id }, { key: source.id, storeId })
  })
}

const disconnect = async ({ backend }: EdgeCall, storeId: string) => {
  await backend.database.query(
    `delete from merchant_ingestion_sources where store_id = $1 and source_type = 'shopify_pull'`,
    [storeId],
  )
}

/** Whether a request to `channel-oauth` is about importing from Shopify, and not about a sales channel. */
export const isForIngestion = ({ body }: EdgeCall) =>
  body.target === 'ingestion' || body.action === 'test_connection' || body.action === 'set_synced_location'

export const shopifyIngestionActions = connectorActions({
  reads: { test_connection: testConnection },
  writes: {
    start: (call, storeId) => startShopifySignIn(call, storeId, 'ingestion'),
    callback,
    disconnect,
    set_synced_location: setSyncedLocation,
  },
})
