/*
 * Reads and writes a store's content categories. Each call sets the store context first and then
 * limits its query to that store or writes the store's id into the row. Listing also asks the
 * backend to seed the store's categories before it reads them.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type CmsCategory = Row<'cms_categories'>
type CategoryFields = Pick<CmsCategory, 'name' | 'slug' | 'description' | 'icon'>

export async function getCmsCategories(storeId: string): Promise<CmsCategory[]> {
  await setStoreContext(storeId)
  // A failure is ignored: the store's own categories are listed all the same.
  await backendClient.rpc('seed_cms_categories_for_store', { p_store_id: storeId })
  // Deleted categories remain as rows with deleted_at set, so they are filtered out here. The name
  // decides between equal sort_order values.
  const rows = backendClient.from('cms_categories').select('*').eq('store_id', storeId).is('deleted_at', null)
  return unwrap(
    await rows.order('sort_order').order('name').limit(DEFAULT_QUERY_CAP),
    'Error fetching CMS data:',
  )
}

export const cmsCategoriesQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'cms', 'categories'], queryFn: () => getCmsCategories(storeId) })

export async function createCmsCategory(
  storeId: string,
  fields: CategoryFields & { id: string },
): Promise<CmsCategory> {
  await setStoreContext(storeId)
  // Because the caller supplies the id, submitting the same category twice writes one row again
  // instead of adding a second.
  const request = backendClient.from('cms_categories').upsert({ ...fields, store_id: storeId })
  return unwrap(await request.select().single(), 'Error submitting category:')
}

/** The backend keeps a system category's name and slug. */
export async function updateCmsCategory(
  storeId: string,
  { id, ...changes }: Partial<CategoryFields> & { id: string },
): Promise<CmsCategory> {
  await setStoreContext(storeId)
  // Matching on the store as well keeps an id from another store from being updated. If no row
  // matches, single() reports an error.
  const updated = backendClient.from('cms_categories').update(changes).match({ id, store_id: storeId })
  return unwrap(await updated.select().single(), 'Error submitting category:')
}
