/*
 * Shows what a push would send, without sending it. The database counts the catalogue and picks
 * the ids to show, then each picked item is read in full, checked and turned into the channel's
 * own payload.
 */
import type { ChannelPreview } from '../../../src/services/integrations/sales-channels.ts'
import { type Channel, readItems } from './channel.ts'
import { configErrorsOf, faultsOf } from './checks.ts'
import { BUILT_IN_CLIENTS } from './clients.ts'

/** Counts the whole catalogue and describes `limit` items: those that need fixes first. */
export async function previewPush(channel: Channel, limit: number): Promise<ChannelPreview> {
  // Both the counts and the id list read `checked`, and materializing it runs the fault check once
  // per offer. True sorts above false, so descending order puts faulty offers first.
  const [counts] = await channel.backend.database.query<{ total: number; faulty: number; ids: string[] }>(
    `with checked as materialized (
       select variant_id, sku, app.channel_faults($2, description, brand, image, has_bad_gtin) <> '{}' as is_faulty
       from app.channel_offers($1))
     select count(*)::int as total, count(*) filter (where is_faulty)::int as faulty,
       to_jsonb(array(select variant_id from checked order by is_faulty desc, sku limit $3)) as ids
     from checked`,
    [channel.storeId, channel.provider, limit],
  )
  const { total = 0, faulty = 0, ids = [] } = counts ?? {}
  const client = BUILT_IN_CLIENTS[channel.provider]
  const configErrors = configErrorsOf(channel)
  // Wrong settings stop every item: with 40 items of which 3 are faulty, one settings error makes
  // 40 rejected and 0 ready.
  const rejectedCount = configErrors.length > 0 ? total : faulty
  return {
    summary: { total, ready: total - rejectedCount, rejected: rejectedCount },
    config: {
      target_currency: channel.currency,
      feed_label: channel.feedLabel,
      content_language: channel.contentLanguage,
    },
    items: (await readItems(channel, ids)).map((item) => {
      const { sku, name, product_id, variant_id, category } = item
      const errors = [...faultsOf(item, client.imageField), ...configErrors]
      const status = errors.length > 0 ? 'rejected' : 'ready'
      return {
        sku,
        name,
        product_id,
        variant_id,
        category,
        status,
        errors,
        payload: client.payloadOf(item, channel),
      }
    }),
  }
}
