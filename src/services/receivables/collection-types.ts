/*
 * Reads, caches and writes the collection types of a store. Each request sets the store context
 * first. The list leaves out rows with a deleted_at, so a type is retired by an update that sets
 * this column.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type CollectionType = Row<'collection_types'>

export async function getCollectionTypes(storeId: string): Promise<CollectionType[]> {
  await setStoreContext(storeId)
  const types = backendClient.from('collection_types').select('*').is('deleted_at', null)
  return unwrap(
    await (storeId ? types.eq('store_id', storeId) : types).order('name').limit(DEFAULT_QUERY_CAP),
    'Error fetching collection types:',
  )
}

/**
 * The store's id leads the key, so the lists of two stores stay apart in the cache.
 */
export const collectionTypesQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'collection-types'], queryFn: () => getCollectionTypes(storeId) })

export async function createCollectionType(row: NewRow<'collection_types'>): Promise<CollectionType> {
  await setStoreContext(row.store_id)
  // As an upsert, a second save with the same primary key replaces the row instead of failing.
  return unwrap(
    await backendClient.from('collection_types').upsert(row).select('*').single(),
    'Error creating collection type:',
  )
}

export async function updateCollectionType(
  typeId: string,
  patch: RowChanges<'collection_types'>,
  storeId: string,
): Promise<CollectionType> {
  await setStoreContext(storeId)
  const type = backendClient.from('collection_types').update(patch).eq('id', typeId)
  return unwrap(
    await (storeId ? type.eq('store_id', storeId) : type).select('*').single(),
    `Error updating collection type with ID ${typeId}:`,
  )
}
