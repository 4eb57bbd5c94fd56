/*
 * Fetches one page of a channel's verdicts and writes them onto the stored item states. A channel
 * whose client has no review, or that is switched off, ends the paging at once.
 */
import type { Channel } from './channel.ts'
import { clientOf } from './clients.ts'

/** Keeps one page of what the channel thinks of the products that it took. Returns where the next one starts. */
export async function reviewPage(channel: Channel, cursor?: string): Promise<string | undefined> {
  const client = await clientOf(channel)
  if (!client.review || !channel.isPushing) return undefined
  const { verdicts, next } = await client.review(channel, cursor)
  // A disapproved row follows the verdict both ways, so one without errors turns it back to
  // pushed. A pushed row changes only when errors arrive.
  await channel.backend.database.query(
    `update channel_item_status s set is_disapproved = v.errors is not null,
       state = case when v.errors is null then 'pushed' else 'rejected' end, reasons = coalesce(v.errors, '[]'),
       last_checked_at = app.now()
     from jsonb_to_recordset($3::text::jsonb) v (sku text, errors jsonb)
     where s.store_id = $1 and s.provider = $2 and s.environment = 'production' and s.sku = v.sku
       -- What a push rejected was not sent, so the channel still judges an older version.
       and (s.is_disapproved or s.state = 'pushed' and v.errors is not null)`,
    [channel.storeId, channel.provider, JSON.stringify(verdicts)],
  )
  return next
}
