/*
 * Reads and writes a store's product collections through the backend client. The functions that
 * call the client directly first await `setStoreContext`, then pass the response through `unwrap`;
 * deletion goes through the shared soft-delete service instead. The list comes from a database
 * function that returns each collection along with its members, and its row type is the type the
 * dialogs and the list work with.
 */
import { type QueryKey, queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import type { NewRow } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { slugify } from '@/foundation/text/slug'
import { softDeleteRow } from '@/services/soft-deletion'

export type ProductCollection =
  Database['public']['Functions']['get_store_collections_with_members']['Returns'][number]

/**
 * Lacks the store id that begins the key in `collectionsQuery`. TanStack Query compares keys from
 * the front, so the store id has to be put before this one to match that query.
 */
export const COLLECTION_KEYS: [QueryKey] = [['product-collections']]

export async function listProductCollections(storeId: string): Promise<ProductCollection[]> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('get_store_collections_with_members', { p_store_id: storeId }))
}

export const collectionsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'product-collections'],
    staleTime: 0,
    // With a `staleTime` of 0 the cached list shows at once but counts as stale, so it is fetched
    // again when a component mounts with it.
    queryFn: () => listProductCollections(storeId),
  })

/**
 * Callers can't give these two columns, because `createProductCollection` sets them from its store
 * argument and the name.
 */
type CollectionFields = Omit<NewRow<'product_collections'>, 'store_id' | 'slug'>

/** Sent again with the same `id`, it changes the collection that the first call made. */
export async function createProductCollection(storeId: string, fields: CollectionFields) {
  await setStoreContext(storeId)
  const row = { ...fields, store_id: storeId, slug: slugify(fields.name) }
  return unwrap(await backendClient.from('product_collections').upsert(row).select().single())
}

/** The slug stays as it was made, so links keep working. */
export async function updateProductCollection(
  storeId: string,
  { id, ...changes }: Partial<CollectionFields> & { id: string },
) {
  await setStoreContext(storeId)
  // Matching on the store as well as the id keeps the update within this store. When no row
  // matches, `single()` gives an error rather than an empty result.
  const updated = backendClient.from('product_collections').update(changes).match({ id, store_id: storeId })
  return unwrap(await updated.select().single())
}

export async function saveCollectionMembers(
  storeId: string,
  { id, members }: { id: string; members: string[] },
) {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('set_collection_members', {
      p_store_id: storeId,
      p_collection_id: id,
      p_product_ids: members,
    }),
  )
}

export async function deleteProductCollection(storeId: string, { id }: ProductCollection): Promise<void> {
  const { ok } = await softDeleteRow('product_collections', id, storeId)
  if (!ok) throw new Error('This collection could not be deleted — it may already have been removed.')
}
