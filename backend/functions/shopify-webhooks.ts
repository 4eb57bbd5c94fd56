import { createHmac } from 'node:crypto'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { asText } from '../server/json.ts'
import { appOf, type Connection, expire } from '../server/oauth/connection.ts'
import { isSame } from '../server/payments/signature.ts'

/** A webhook only says which count to read again, so one that comes twice, late or as our own echo changes nothing. */
const receive: EdgeFunction = async ({ backend, request: { headers }, body, text }) => {
  const { database } = backend
  const shop = headers.get('x-shopify-shop-domain')
  const topic = headers.get('x-shopify-topic')
  const sources = await database.query<{ id: string; store_id: string }>(
    `select id, store_id from merchant_ingestion_sources where source_type = 'shopify_pull' and feed_url = $1`,
    [shop],
  )
  let isGenuine = false
  for (const { id, store_id } of sources) {
    const connection: Connection = { backend, storeId: store_id, provider: 'shopify' }
    // A store whose agency has withdrawn its app must not keep the webhook from the others.
    const { clientSecret } = await appOf(connection).catch((error: unknown) => {
      if (error instanceof HttpError) return { clientSecret: null }
      throw error
    })
    if (
      !clientSecret ||
      !isSame(
        headers.get('x-shopify-hmac-sha256'),
        createHmac('sha256', clientSecret).update(text).digest('base64'),
      )
    )
      continue
    isGenuine = true
    if (topic === 'app/uninstalled' && body.myshopify_domain === shop) await expire(connection)
    if (topic !== 'inventory_levels/update') continue
    await database.query(
      `with marked as (
         update app.shopify_stock set is_stale = true where source_id = $1 and inventory_item_id = $2 returning store_id
       )
       select app.enqueue_shopify_stock(store_id) from marked`,
      [id, `gid://shopify/InventoryItem/${asText(body.inventory_item_id)}`],
    )
  }
  if (!isGenuine) throw new HttpError('invalid_signature', 'The signature is not valid.', 401)
  return { received: true }
}

export default receive
