/*
 * Reads and writes the store-level content data and holds the slug check and deletion shared by
 * posts, categories and lookbooks. Functions that query the backend directly set the store context
 * first and pass the answer through unwrap. Query keys start with the store id, so two stores
 * never share a cache entry.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { softDeleteRow } from '@/services/soft-deletion'
import type { CmsSettings } from './product-links'

export const CONTENT_TABLES = {
  post: 'cms_posts',
  category: 'cms_categories',
  lookbook: 'cms_lookbooks',
} as const
export type ContentKind = keyof typeof CONTENT_TABLES

/**
 * Deleted records are ignored, so their slugs can be used again. There is no exception for a
 * record being edited: its own stored slug counts as taken.
 */
export async function isSlugTaken(storeId: string, kind: ContentKind, slug: string): Promise<boolean> {
  await setStoreContext(storeId)
  const rows = backendClient.from(CONTENT_TABLES[kind]).select('id').match({ store_id: storeId, slug })
  return unwrap(await rows.is('deleted_at', null)).length > 0
}

export async function deleteContent(storeId: string, kind: ContentKind, id: string): Promise<void> {
  const { ok } = await softDeleteRow(CONTENT_TABLES[kind], id, storeId)
  if (!ok) throw new Error(`This ${kind} could not be deleted — it may already have been removed.`)
}

export async function getCmsStats(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('get_cms_stats', { p_store_id: storeId }), 'Error fetching CMS data:')
}
export type CmsStats = Awaited<ReturnType<typeof getCmsStats>>

/**
 * A stale time of zero makes cached figures count as outdated at once, so they are fetched again
 * when the dashboard is reopened.
 */
export const cmsStatsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'cms', 'stats'], staleTime: 0, queryFn: () => getCmsStats(storeId) })

/**
 * Returns null when the store has no settings row.
 */
export async function getCmsSettings(storeId: string): Promise<CmsSettings | null> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.from('cms_settings').select('*').eq('store_id', storeId).maybeSingle(),
    'Failed to load CMS settings:',
  )
}

export const cmsSettingsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'cms', 'settings'], queryFn: () => getCmsSettings(storeId) })

/**
 * Creates the store's row or updates the existing one, changing just the columns passed in. The
 * store id is spread last so that nothing in the settings can redirect the write.
 */
export async function saveCmsSettings(storeId: string, settings: Partial<CmsSettings>): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient
      .from('cms_settings')
      .upsert({ ...settings, store_id: storeId }, { onConflict: 'store_id' }),
    'Failed to save CMS settings:',
  )
}
