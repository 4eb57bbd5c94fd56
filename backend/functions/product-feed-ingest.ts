/*
 * Previews or runs a store's product feed by hand. The store and the caller's rights are settled
 * first, and sources are looked up within that store. A preview returns what `previewSource` makes
 * of the feed, while a run goes through `runSource`.
 */
import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { previewSource, runSource } from '../server/feeds/run-source.ts'
import { requireSource } from '../server/feeds/source.ts'
import { MANAGES_CONNECTORS } from '../server/integrations/connector-actions.ts'

const previewSchema = z.object({
  source_id: z.guid().optional(),
  feed_url: z.string().max(2048).default(''),
  format: z.enum(['json', 'xml', 'csv', 'google_xml', 'shopify_json']).default('json'),
  default_category: z.string().max(200).optional(),
  limit: z.int().min(1).max(500).default(100),
})

const ingest: EdgeFunction = async (call) => {
  const { backend } = call
  const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS)
  if (call.body.action === 'preview') {
    const { source_id, feed_url, format, default_category, limit } = parseBody(call, previewSchema)
    // A feed can be previewed before it is saved, from the fields in the body. With a `source_id`,
    // those fields are ignored.
    const source = source_id
      ? await requireSource(backend, storeId, source_id)
      : { store_id: storeId, feed_url, format, field_mapping: { default_category } }
    return previewSource(backend, source, limit)
  }
  // The action must be absent here, so a misspelt `preview` is refused instead of starting a real
  // run.
  const { source_id } = parseBody(call, z.object({ source_id: z.guid(), action: z.undefined().optional() }))
  const source = await requireSource(backend, storeId, source_id)
  const result = await runSource(backend, source.id, 'manual')
  // No result means a conflict only for an enabled source that is not `push`; the others answer
  // with an empty list.
  if (!result && source.is_enabled && source.source_type !== 'push')
    throw new HttpError('sync_running', 'This source is being synced already.', 409)
  return { results: result ? [result] : [] }
}

export default ingest
