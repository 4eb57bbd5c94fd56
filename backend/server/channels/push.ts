/*
 * Moves a push forward one batch per call and returns the run to continue with, or null at the
 * end. Variants are walked in SKU order: sound items go to the channel's client, faulty ones are
 * rejected here, and both kinds of verdict are stored under the run's id. Once no variants remain,
 * the same calls withdraw listings that this run didn't confirm. That order matters, since before
 * the walk has ended, rows with another run id may simply not have had their turn.
 */
import { HttpError } from '../edge-function.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { type Channel, type ChannelClient, readItems, type Verdict } from './channel.ts'
import { configErrorsOf, faultsOf } from './checks.ts'
import { clientOf } from './clients.ts'

/** A push and how far it has come: `after` is the last SKU that has its verdict. */
export interface Run {
  channelId: string
  runId: string
  after?: string
}

type Step = { run: Run; afterSeconds?: number }

function recordVerdicts({ backend, storeId, provider }: Channel, run: Run, verdicts: Verdict[]) {
  // A disapproval by the channel outlives a successful push: the row stays rejected with its old
  // reasons until a review lifts it. If the push itself rejects the item, its reasons take over
  // and the flag is cleared. A verdict without a listing id keeps the known one, which a
  // withdrawal needs.
  return backend.database.query(
    `insert into channel_item_status as s
       (store_id, provider, channel_id, run_id, sku, state, reasons, listing_id, last_checked_at)
     select $1, $2, $3, $4, sku, case when errors is null then 'pushed' else 'rejected' end,
       coalesce(errors, '[]'), "listingId", app.now()
     from jsonb_to_recordset($5::text::jsonb) v (sku text, errors jsonb, "listingId" text)
     on conflict (channel_id, sku) do update
     set run_id = excluded.run_id,
       is_disapproved = s.is_disapproved and excluded.state = 'pushed',
       state = case when s.is_disapproved then 'rejected' else excluded.state end,
       reasons = case when s.is_disapproved and excluded.state = 'pushed' then s.reasons else excluded.reasons end,
       listing_id = coalesce(excluded.listing_id, s.listing_id), last_checked_at = excluded.last_checked_at`,
    [storeId, provider, run.channelId, run.runId, JSON.stringify(verdicts)],
  )
}

async function pushBatch(channel: Channel, client: ChannelClient, run: Run): Promise<Step | null> {
  // Continues after a SKU and not at an offset, so variants added or deleted between two calls
  // don't shift the batches.
  const batch = await channel.backend.database.query<{ id: string; sku: string }>(
    `select id, sku from product_variants where store_id = $1 and deleted_at is null and sku > $2
     order by sku limit $3`,
    [channel.storeId, run.after ?? '', client.batchSize],
  )
  if (batch.length === 0) return null
  const items = await readItems(
    channel,
    batch.map(({ id }) => id),
  )
  const soundItems = items.filter(({ faults }) => faults.length === 0)
  const verdicts: Verdict[] = items
    .filter(({ faults }) => faults.length > 0)
    .map((item) => ({ sku: item.sku, errors: faultsOf(item, client.imageField) }))
  try {
    // The client adds to the same array while it works, so verdicts reported before a failure are
    // still there to be stored.
    if (soundItems.length > 0) await client.push(channel, soundItems, (verdict) => verdicts.push(verdict))
    // Taken from the batch and not from the items, so the run moves on even when nothing in it
    // could be sent.
    return { run: { ...run, after: batch.at(-1)?.sku } }
  } catch (error) {
    // A rate limit that let some items through is a pause, not a failed attempt.
    const sentCount = soundItems.findIndex(({ sku }) => !verdicts.some((verdict) => verdict.sku === sku))
    if (!(error instanceof ProviderError && error.code === 'provider_busy') || sentCount < 1) throw error
    return { run: { ...run, after: soundItems[sentCount - 1]?.sku }, afterSeconds: error.retryAfter ?? 10 }
  } finally {
    await recordVerdicts(channel, run, verdicts)
  }
}

/**
 * Takes back the listings of items that this run no longer found on sale, or that were rejected: what the channel still
 * shows of those is an older price and stock. The channel itself hides what it has disapproved.
 */
async function withdrawBatch(channel: Channel, client: ChannelClient, run: Run): Promise<Step | null> {
  const { database } = channel.backend
  const removedItems = await database.query<{ id: string; listing_id: string | null }>(
    `select id, listing_id from channel_item_status where channel_id = $1 and (run_id is distinct from $2
       or state = 'rejected' and not is_disapproved and listing_id is not null) limit $3`,
    [run.channelId, run.runId, client.batchSize],
  )
  if (removedItems.length === 0) return null
  const listingIds = removedItems.flatMap(({ listing_id }) => listing_id ?? [])
  // Comes before the database is changed: if it fails, the rows keep their listing ids and are
  // picked up again.
  if (listingIds.length > 0) await client.withdraw(channel, listingIds)
  // Rows of earlier runs are deleted. Rejected rows of this run stay visible but lose their
  // listing id, so the query above no longer finds them and the withdrawal comes to an end.
  await database.query(
    `with handled as (
       update channel_item_status set listing_id = null where id = any (string_to_array($1, ',')::uuid[]) and run_id = $2)
     delete from channel_item_status where id = any (string_to_array($1, ',')::uuid[]) and run_id is distinct from $2`,
    [removedItems.map(({ id }) => id).join(), run.runId],
  )
  return { run }
}

/** Does one batch of a push. Null when nothing is left. */
export async function advancePush(channel: Channel, run: Run): Promise<Step | null> {
  if (!channel.isPushing)
    throw new HttpError('stopped', 'The channel was switched off before the sync ended.')
  const problems = configErrorsOf(channel).map(({ message }) => `${message}.`)
  if (problems.length > 0) throw new HttpError('invalid_settings', problems.join(' '))
  const client = await clientOf(channel)
  return (await pushBatch(channel, client, run)) ?? withdrawBatch(channel, client, run)
}
