/*
 * Reads and writes a store's import sources, run history, stock sync log and feed settings, and
 * calls the connector that previews or runs an import. Reads are exported as query options whose
 * keys start with the store id; writes are plain async functions for mutations to call. Each table
 * access first awaits `setStoreContext`, then hands the response to `unwrap` or `unwrapPage` with
 * a message for that operation.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import {
  type FieldOwner,
  type OwnedField,
  resolveFieldOwnership,
} from '@/services/integrations/field-ownership'
import { callConnector } from '../call-connector'

type Tables = Database['public']['Tables']
export type IngestionSource = Tables['merchant_ingestion_sources']['Row']
export type IngestionLog = Tables['merchant_ingestion_logs']['Row']
export type SourceChanges = Tables['merchant_ingestion_sources']['Update']

export interface IngestionPreview {
  summary: { products: number; variants: number }
  /** What the merchant should know before importing. */
  note: string | null
  products: {
    name: string
    image: string | null
    category: string
    subcategory: string | null
    variant_count: number
    brand: string | null
  }[]
}

/**
 * A run's own failure arrives in `error` inside a resolved answer, so callers must look there as
 * well as catch a rejected call.
 */
interface FeedSyncAnswer {
  results?: {
    status: string
    error: string | null
    summary?: { rows_created?: number; rows_updated?: number; rows_failed?: number }
  }[]
}

/**
 * The exported keys leave out the store id, which the queries put in front: [storeId,
 * 'catalog-sync', 'sources'].
 */
export const SOURCES_KEY = ['catalog-sync', 'sources']
export const FEED_SETTINGS_KEY = ['catalog-sync', 'feed-settings']
/** What a run outdates. */
export const IMPORT_KEYS = [SOURCES_KEY, ['catalog-sync', 'history'], ['products']]
export const INVENTORY_LOG_PAGE_SIZE = 50
/**
 * Ten pages of 50 rows: the highest total that the log reports, however many rows there are.
 */
const INVENTORY_SYNC_LOG_CAP = 500

/**
 * A function, so that each request starts from a new builder and carries no filters over from
 * another.
 */
const sources = () => backendClient.from('merchant_ingestion_sources')

export const sourcesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...SOURCES_KEY],
    async queryFn() {
      await setStoreContext(storeId)
      return unwrap(
        await sources()
          .select('*')
          .eq('store_id', storeId)
          .eq('environment', 'production')
          .order('created_at', { ascending: false })
          .limit(DEFAULT_QUERY_CAP),
        'Error listing ingestion sources:',
      )
    },
    staleTime: 0,
  })

/** Sent again with the same `id`, it changes the source that the first call made. */
export async function createSource(
  storeId: string,
  fields: SourceChanges & { id: string; name: string },
): Promise<IngestionSource> {
  await setStoreContext(storeId)
  // The order of the spread matters: `fields` may replace the default `source_type`, but
  // `store_id` comes last and cannot be overridden by the caller.
  return unwrap(
    await sources()
      .upsert({ source_type: 'feed_pull', ...fields, store_id: storeId })
      .select()
      .single(),
    'Error creating ingestion source:',
  )
}

/**
 * The id is split off so that it serves as a filter and is not among the columns written.
 * `single()` turns a match on no row, such as an id of another store, into an error instead of a
 * silent success.
 */
export async function updateSource(
  storeId: string,
  { id, ...changes }: SourceChanges & { id: string },
): Promise<IngestionSource> {
  await setStoreContext(storeId)
  return unwrap(
    await sources()
      .update(changes)
      .match({ id, store_id: storeId, environment: 'production' })
      .select()
      .single(),
    'Error updating ingestion source:',
  )
}

/** Changes the owner of one field: a colleague may have changed those of others since the page loaded them. */
export async function setFieldOwner(
  storeId: string,
  { id, field, owner }: { id: string; field: OwnedField; owner: FieldOwner },
): Promise<IngestionSource> {
  await setStoreContext(storeId)
  const stored = unwrap(
    await sources().select('field_ownership').match({ id, store_id: storeId }).single(),
    'Error reading ingestion source:',
  )
  // The resolved map is written back whole with one entry replaced: a stored price of 'merchant'
  // stays when `tags` is set to 'feed'.
  const owners = { ...resolveFieldOwnership(stored.field_ownership), [field]: owner }
  return updateSource(storeId, { id, field_ownership: owners })
}

/**
 * Selecting the deleted id with `single()` makes deleting a row that is already gone an error.
 */
export async function deleteSource(storeId: string, id: string): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await sources()
      .delete()
      .match({ id, store_id: storeId, environment: 'production' })
      .select('id')
      .single(),
    'Error deleting ingestion source:',
  )
}

/**
 * Uses the same edge function as the preview; the body differs by having no `action`.
 */
export const syncNow = (storeId: string, sourceId: string) =>
  callConnector<FeedSyncAnswer>(
    storeId,
    'product-feed-ingest',
    { store_id: storeId, source_id: sourceId },
    { fallback: 'Sync failed.' },
  )

type Previewed = { source_id: string } | { feed_url: string; format: string; default_category: string }

/**
 * Takes either a saved source or the settings of a feed not saved yet. The presence of `source_id`
 * also picks the fallback message.
 */
export const previewImport = (storeId: string, what: Previewed) =>
  callConnector<IngestionPreview>(
    storeId,
    'product-feed-ingest',
    { action: 'preview', store_id: storeId, limit: 100, ...what },
    {
      fallback: 'source_id' in what ? 'Could not preview this source.' : 'Could not read that feed.',
    },
  )

/**
 * A preview is not refetched while it is on screen, and is dropped as soon as nothing uses it, so
 * opening it again reads the source anew. Without retries a failure shows at once.
 */
export const sourcePreviewQuery = (storeId: string, sourceId: string) =>
  queryOptions({
    queryKey: [storeId, 'catalog-sync', 'preview', sourceId],
    queryFn: () => previewImport(storeId, { source_id: sourceId }),
    meta: { errorToast: 'Preview failed' },
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    retry: false,
  })

/**
 * The key holds `from` but not `to`, so callers must keep to one page size. Its 'history' prefix
 * lets `IMPORT_KEYS` refresh every loaded page after a run.
 */
export const historyQuery = (storeId: string, { from, to }: PageRequest<object>) =>
  queryOptions({
    queryKey: [storeId, 'catalog-sync', 'history', from],
    async queryFn() {
      await setStoreContext(storeId)
      return unwrapPage(
        await backendClient
          .from('merchant_ingestion_logs')
          .select('*', { count: 'exact' })
          .match({ store_id: storeId, environment: 'production' })
          .order('created_at', { ascending: false })
          .range(from, to),
        'Error listing ingestion logs:',
      )
    },
    staleTime: 0,
  })

/**
 * Pages count from 1 and `range` includes both ends: page 1 asks for rows 0 to 49, page 2 for 50
 * to 99.
 */
export const inventorySyncLogQuery = (storeId: string, page: number) =>
  queryOptions({
    queryKey: [storeId, 'catalog-sync', 'inventory-log', page],
    async queryFn() {
      await setStoreContext(storeId)
      const response = await backendClient
        .from('inventory_sync_log')
        .select(
          'id, direction, origin, delta, resulting_stock, note, created_at, product_variants(sku, products(name))',
          { count: 'exact' },
        )
        .eq('store_id', storeId)
        .order('created_at', { ascending: false })
        .range((page - 1) * INVENTORY_LOG_PAGE_SIZE, page * INVENTORY_LOG_PAGE_SIZE - 1)
      // Flattens the joined variant and product into the row. An event without a variant keeps its
      // place in the list, with no SKU and 'Unknown product' as its name.
      const rows = unwrap(response, 'Error listing inventory sync log:').map(
        ({ product_variants: variant, ...event }) => ({
          ...event,
          sku: variant?.sku,
          product_name: variant?.products?.name ?? 'Unknown product',
        }),
      )
      // A count of 730 gives a total of 500 and `capped` true; exactly 500 is not capped. Without
      // a count, the rows of this page stand in.
      const count = response.count ?? rows.length
      return { rows, total: Math.min(count, INVENTORY_SYNC_LOG_CAP), capped: count > INVENTORY_SYNC_LOG_CAP }
    },
    staleTime: 0,
  })

export const feedSettingsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...FEED_SETTINGS_KEY],
    async queryFn() {
      await setStoreContext(storeId)
      return unwrap(
        await backendClient
          .from('stores')
          .select('feed_public, feed_token, store_code')
          .eq('id', storeId)
          .single(),
        'Error reading store feed settings:',
      )
    },
    staleTime: 0,
  })

/**
 * Each call changes either the public switch or the token, and a null token clears it.
 */
export async function saveFeedSettings(
  storeId: string,
  changes: { feed_public: boolean } | { feed_token: string | null },
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.from('stores').update(changes).eq('id', storeId).select('id').single(),
    'Error saving store feed settings:',
  )
}

/**
 * Sets no store context: the store goes to the database function as an argument.
 */
export const agencyApiHostQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'catalog-sync', 'api-host'],
    queryFn: async () =>
      unwrap(await backendClient.rpc('agency_api_host_for_store', { p_store_id: storeId })),
  })
