/*
 * Reads and writes a store's lookbooks. Both queries extend one base query that skips soft-deleted
 * rows, and both set the store context before sending it. Saving sets the same context, updates
 * the lookbook if a seen copy is given or creates it otherwise, then starts a cache refresh.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { NewRow, Row } from '@/foundation/backend/records'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { isSlugTaken } from '../content-service'
import { uniqueSlug } from '../slugs'

export type CmsLookbook = Row<'cms_lookbooks'>
export type LookbookImage = CmsLookbook['images'][number]
export type LookbookHotspot = NonNullable<LookbookImage['hotspots']>[number]

/**
 * Uses || so that an empty featured image also falls back to the first picture; undefined if there
 * is neither.
 */
export const coverOf = (lookbook: CmsLookbook) => lookbook.featured_image || lookbook.images[0]?.url

/**
 * The id breaks ties between equal creation times. Without it, a row could show up on two pages or
 * on none.
 */
const lookbooksOf = (storeId: string) =>
  backendClient
    .from('cms_lookbooks')
    .select('*', { count: 'exact' })
    .eq('store_id', storeId)
    .is('deleted_at', null)
    .order('created_at', { ascending: false })
    .order('id')

/**
 * The range is part of the key, so each page is cached on its own.
 */
export const cmsLookbooksQuery = (storeId: string, { from, to }: PageRequest<object>) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'lookbooks', from, to],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrapPage(await lookbooksOf(storeId).range(from, to), 'Error fetching CMS data:')
    },
  })

export const publishedLookbooksQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'lookbooks', 'published'],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(
        await lookbooksOf(storeId).eq('status', 'published').limit(DEFAULT_QUERY_CAP),
        'Failed to fetch lookbooks:',
      )
    },
  })

type LookbookFields = Omit<NewRow<'cms_lookbooks'>, 'store_id' | 'slug'> & { slug?: string }

interface LookbookSubmission {
  fields: LookbookFields & { id: string }
  /** The saved lookbook as the form showed it, of which only what was edited is written. */
  seen?: CmsLookbook | null
}

/**
 * Rows are addressed by the id of the seen copy, not by the one in fields.
 */
async function updateCmsLookbook(storeId: string, fields: LookbookSubmission['fields'], seen: CmsLookbook) {
  const key = { id: seen.id, store_id: storeId }
  const table = backendClient.from('cms_lookbooks')
  const editedLookbook = await mergedEdits(fields, seen, async () =>
    unwrap(await table.select('*').match(key).single()),
  )
  // A lookbook deleted in the meantime matches no row, so single() yields an error instead of
  // writing to a deleted row.
  const update = table.update(editedLookbook).match(key).is('deleted_at', null)
  return unwrap(await update.select().single(), 'Error submitting lookbook:')
}

/** A retry updates what an earlier attempt created. Without a slug it gets a free one of its title. */
async function createCmsLookbook(storeId: string, { id, ...fields }: LookbookSubmission['fields']) {
  const table = backendClient.from('cms_lookbooks')
  const key = { id, store_id: storeId }
  const update = table.update(fields).match(key).is('deleted_at', null)
  // No single() here: on a first attempt no row matches, and the empty result leads on to the
  // insert.
  const [updatedLookbook] = unwrap(await update.select(), 'Error submitting lookbook:')
  if (updatedLookbook) return updatedLookbook
  const freeSlug = () => uniqueSlug(fields.title, (slug) => isSlugTaken(storeId, 'lookbook', slug))
  // The key is spread after the fields so that its store_id wins. The slug search runs only when
  // no slug was given.
  const insert = table.insert({ ...fields, ...key, slug: fields.slug ?? (await freeSlug()) })
  return unwrap(await insert.select().single(), 'Error submitting lookbook:')
}

export async function saveCmsLookbook(
  storeId: string,
  { fields, seen }: LookbookSubmission,
): Promise<CmsLookbook> {
  await setStoreContext(storeId)
  const lookbook = await (seen
    ? updateCmsLookbook(storeId, fields, seen)
    : createCmsLookbook(storeId, fields))
  // Not awaited, so the caller gets the saved lookbook without waiting for the refresh.
  void refreshStoreInfoCache(storeId)
  return lookbook
}
