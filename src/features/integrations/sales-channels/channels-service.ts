/*
 * Reads and writes a store's sales channels: query options for the list, the sync history,
 * rejected items, previews and private product fields, and the functions that change a channel.
 * The table requests are narrowed by inStore and run after setStoreContext. Previews and pushes go
 * through the 'sales-channel-sync' connector instead. updateChannel keeps its queue in module
 * state, so its callers share one order of writes.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import type { PageRequest } from '@/foundation/backend/page-request'
import { inStore } from '@/foundation/backend/production'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { getCustomFieldsForEntity } from '@/services/custom-fields'
import {
  type ChannelPreview,
  type ChannelProvider,
  SALES_CHANNELS,
} from '@/services/integrations/sales-channels'
import { callConnector } from '../call-connector'

type Tables = Database['public']['Tables']
export type SalesChannel = Tables['sales_channels']['Row']
export type ChannelSyncLog = Tables['channel_sync_logs']['Row']
export type ChannelItemStatus = Tables['channel_item_status']['Row']
export type ChannelConfig = Partial<
  Pick<
    SalesChannel,
    | 'is_enabled'
    | 'sync_frequency_hours'
    | 'target_currency'
    | 'feed_label'
    | 'content_language'
    | 'data_source_id'
    | 'custom_field_names'
  >
>
/** Null where a channel's preview failed. */
export type ChannelPreviews = Record<string, ChannelPreview | null>

/**
 * The query keys below put the store's id in front of these, while mutations name them without it
 * in `invalidates`.
 */
export const CHANNELS_KEY = ['sales-channels', 'list']
export const HISTORY_KEY = ['sales-channels', 'history']
export const REJECTIONS_KEY = ['sales-channels', 'rejections']
export const PREVIEWS_KEY = ['sales-channels', 'previews']
const PREVIEW_LIMIT = 100

async function listChannels(storeId: string): Promise<SalesChannel[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.from('sales_channels').select('*').match(inStore(storeId)).order('provider'),
    'Error listing sales channels:',
  )
}

/**
 * Polls every 3 seconds while at least one row is 'in_progress'. Comparing with true turns the
 * undefined of a list that hasn't loaded into false, which stops polling.
 */
export const channelsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...CHANNELS_KEY],
    queryFn: () => listChannels(storeId),
    staleTime: 0,
    // A push ends some time after it was asked for, and may have found the channel disconnected.
    refetchInterval: ({ state }) =>
      state.data?.some(({ last_sync_status }) => last_sync_status === 'in_progress') === true && 3000,
  })

/**
 * Matches the store as well as the id. If no row fits, `single()` makes that an error instead of
 * an update that silently changed nothing.
 */
async function writeChannel(storeId: string, id: string, patch: ChannelConfig): Promise<SalesChannel> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('sales_channels')
      .update({ ...patch, updated_at: new Date().toISOString() })
      .match({ id, ...inStore(storeId) })
      .select()
      .single(),
    'Error updating sales channel:',
  )
}

/**
 * The end of the queue. There is one for the whole module, so writes to different channels wait
 * for one another too.
 */
let lastWrite: Promise<unknown> = Promise.resolve()

/**
 * Every keystroke is a write, so they queue: an earlier one must not overtake a later one. Of the custom fields that
 * were `seen` only what was ticked or unticked changes.
 */
export function updateChannel(
  storeId: string,
  { id, patch, seen }: { id: string; patch: ChannelConfig; seen?: string[] },
) {
  const write = lastWrite.then(async () => {
    // With no custom fields in the patch there is nothing to merge, which saves the extra read. An
    // empty list is truthy, so unticking the last field still takes the merge below.
    if (!seen || !patch.custom_field_names) return writeChannel(storeId, id, patch)
    // Read inside the queue, so that earlier writes from here are already in it. Stored ['roast',
    // 'origin'], seen ['roast'] and a patch of [] give ['origin'], because only roast was
    // unticked.
    const stored = (await listChannels(storeId)).find((channel) => channel.id === id)?.custom_field_names
    const custom_field_names = mergedSelection(stored ?? [], seen, patch.custom_field_names)
    return writeChannel(storeId, id, { ...patch, custom_field_names })
  })
  // The queue goes on from a promise that can't reject, or one failed write would block all later
  // ones. The caller gets `write` itself and so still sees the failure.
  lastWrite = write.catch(() => null)
  return write
}

/**
 * Creates the provider's row or changes the one that is there, as the conflict columns identify
 * one row per store, provider and environment. The store's own columns are spread after `config`
 * and win over it. This write doesn't join the queue of updateChannel.
 */
export async function upsertConfig(storeId: string, config: ChannelConfig & { provider: ChannelProvider }) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('sales_channels')
      .upsert(
        { ...config, ...inStore(storeId), updated_at: new Date().toISOString() },
        { onConflict: 'store_id,provider,environment' },
      )
      .select()
      .single(),
    'Error upserting sales channel config:',
  )
}

/**
 * `range` includes both ends: 0 to 19 gives 20 rows, while the exact count covers all rows that
 * match. The key holds `from` but not `to`, so callers have to keep to one page size.
 */
export const historyQuery = (storeId: string, { from, to }: PageRequest<object>) =>
  queryOptions({
    queryKey: [storeId, ...HISTORY_KEY, from],
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrapPage(
        await backendClient
          .from('channel_sync_logs')
          .select('*', { count: 'exact' })
          .match(inStore(storeId))
          .order('created_at', { ascending: false })
          .range(from, to),
        'Error listing channel sync logs:',
      )
    },
    staleTime: 0,
  })

/**
 * Sets no store context itself; rejectionsQuery runs listChannels first, which does.
 */
async function listRejected(storeId: string, channelId: string): Promise<ChannelItemStatus[]> {
  return unwrap(
    await backendClient
      .from('channel_item_status')
      .select('*')
      .match({ channel_id: channelId, state: 'rejected', ...inStore(storeId) })
      .order('last_checked_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
    'Error listing channel item status:',
  )
}

export const rejectionsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...REJECTIONS_KEY],
    queryFn: async () => {
      const channels = await listChannels(storeId)
      // The cap holds for each channel, not for the total. Rows stay grouped in the order of the
      // channels, with the latest check first within a group, and one failed request fails the
      // whole query.
      return (await Promise.all(channels.map(({ id }) => listRejected(storeId, id)))).flat()
    },
    staleTime: 0,
  })

export const previewsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...PREVIEWS_KEY],
    queryFn: async (): Promise<ChannelPreviews> => {
      // Asks for all providers at once, connected or not. Each request catches its own failure and
      // gives null, so one broken channel doesn't take the others' previews with it. The pairs are
      // awaited together, so none shows before the slowest has answered.
      const previews = SALES_CHANNELS.map(async ({ value: provider }) => {
        const body = { action: 'preview', provider, store_id: storeId, limit: PREVIEW_LIMIT }
        const preview = callConnector<ChannelPreview>(storeId, 'sales-channel-sync', body)
        return [provider, await preview.catch(() => null)] as const
      })
      return Object.fromEntries(await Promise.all(previews))
    },
    gcTime: 0,
    refetchOnWindowFocus: false,
  })

/**
 * Only fields that aren't public are offered for choosing; ChannelConfigBlock tells the merchant
 * that the public ones are sent anyway.
 */
export const privateFieldsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'sales-channels', 'private-fields'],
    queryFn: async () =>
      (await getCustomFieldsForEntity(storeId, 'products')).filter(({ is_public }) => !is_public),
    gcTime: 0,
  })

/**
 * The answer comes before the push has ended; its progress shows in `last_sync_status`, which
 * channelsQuery polls.
 */
export const syncNow = (storeId: string, channelId: string) =>
  callConnector(storeId, 'sales-channel-sync', { channel_id: channelId, store_id: storeId })
