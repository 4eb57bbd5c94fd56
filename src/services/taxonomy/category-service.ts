/*
 * Reads and changes a store's categories through the backend client. A call first sets up the
 * store context, then sends a request tied to the store id, and unwrap hands back the data or
 * throws. The switching functions then await a refresh of the catalogue cache, because
 * getCategories answers from that cache and would otherwise still show the old state. Single-row
 * changes go straight to the table, while the cascade and the bulk switch are left to database
 * functions that return a number.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row, RowChanges } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { unwrap } from '@/foundation/backend/unwrap'
import { readCatalog, refreshCatalog } from '@/services/catalog-cache'

export type Category = Row<'categories'>

/**
 * Both counts are worked out from the embedded subcategories array, so they describe the same
 * moment as the rows beside them.
 */
export interface CountedCategory extends Category {
  subcategories: Pick<Row<'subcategories'>, 'id' | 'active'>[]
  active_subcategory_count: number
  total_subcategory_count: number
}

const refreshCategoryCatalog = (storeId: string) => refreshCatalog(['categories'], storeId, 'category')

/** From the catalogue cache, inactive ones included. */
export async function getCategories(storeId: string): Promise<Category[]> {
  // An empty store id is rejected here, before a request goes out.
  await requireStoreContext(storeId, 'fetching categories')
  return readCatalog('categories', storeId)
}

/** From the table, active ones first. */
export async function getAllCategories(storeId: string): Promise<Category[]> {
  await requireStoreContext(storeId, 'fetching all categories')
  // Descending order puts true before false. If the cap cuts the list, the inactive categories at
  // the end of the alphabet are the first to be missing.
  const categories = unwrap(
    await backendClient
      .from('categories')
      .select('*')
      .eq('store_id', storeId)
      .order('active', { ascending: false })
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching all categories:',
  )
  // Reading the table also renews the cache, so a later getCategories agrees with this list. It is
  // awaited, so a refresh that rejects makes the read reject too.
  await refreshCategoryCatalog(storeId)
  return categories
}

/**
 * The store id leads the key, which keeps the lists of two stores apart. With no stale time a
 * fetched list counts as outdated at once, so React Query may fetch it again on the next mount.
 */
export const categoriesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'categories', 'all'],
    queryFn: () => getAllCategories(storeId),
    staleTime: 0,
  })

/** Changes this category alone; its subcategories keep their state. */
export async function setCategoryActive(
  categoryId: string,
  storeId: string,
  active: boolean,
): Promise<Category> {
  await requireStoreContext(storeId, 'toggling category active status')
  // An id that is not in this store matches no row, and single() turns that into an error. Setting
  // the state a category already has still matches, so repeating the call succeeds.
  const category = unwrap(
    await backendClient
      .from('categories')
      .update({ active })
      .eq('id', categoryId)
      .eq('store_id', storeId)
      .select('*')
      .single(),
    'Error toggling category active status:',
  )
  await refreshCategoryCatalog(storeId)
  return category
}

/** Activates the inactive ones among these categories, for a record that is being saved into them. Never throws. */
export async function ensureCategoriesActive(
  categoryIds: readonly (string | null | undefined)[],
  storeId: string,
): Promise<number> {
  // Empty entries go first, then duplicates: [null, ''] leaves nothing to do, and the same id
  // given twice is sent once.
  const ids = [...new Set(categoryIds.filter((id): id is string => Boolean(id)))]
  if (ids.length === 0 || !storeId) return 0
  await setStoreContext(storeId)
  // Only rows that are still inactive match, so the returned ids are the ones really switched. A
  // second call for the same category gives 0.
  const { data, error } = await backendClient
    .from('categories')
    .update({ active: true })
    .in('id', ids)
    .eq('store_id', storeId)
    .eq('active', false)
    .select('id')
  // A refused update, for instance for a malformed id, ends as a warning and 0, so the save that
  // asked for it can go on.
  if (error) {
    console.warn('ensureCategoriesActive (non-fatal):', error.message)
    return 0
  }
  // Saving into categories that are already on is the usual case and spares the refresh.
  if (data.length > 0) await refreshCategoryCatalog(storeId)
  return data.length
}

/** Deactivating a category also deactivates its subcategories at every depth. */
export async function setCategoryActiveCascade(
  categoryId: string,
  storeId: string,
  active: boolean,
): Promise<number> {
  await requireStoreContext(storeId, 'toggling category active status')
  // The database function does the whole cascade in one call, so no subcategory ids have to be
  // collected here.
  const data = unwrap(
    await backendClient.rpc('set_category_active_cascade', {
      p_id: categoryId,
      p_store_id: storeId,
      p_active: active,
    }),
    'Error in set_category_active_cascade:',
  )
  await refreshCategoryCatalog(storeId)
  return data ?? 0
}

export async function getCategoriesWithSubcategoryCount(storeId: string): Promise<CountedCategory[]> {
  await requireStoreContext(storeId, 'fetching categories with subcategory count')
  // The deleted_at filter applies to the embedded rows, not to the categories: one without live
  // subcategories stays in the list with an empty array.
  const categories = unwrap(
    await backendClient
      .from('categories')
      .select('*, subcategories!subcategories_category_id_fkey(id, active)')
      .eq('store_id', storeId)
      .eq('active', true)
      .is('subcategories.deleted_at', null),
    'Error fetching categories with subcategory count:',
  )
  // Subcategories hang on the category by category_id whatever their depth, so a flat count covers
  // nested ones. With one inactive, its active child and a deleted one, the counts are 1 active of
  // 2.
  return categories.map((category) => ({
    ...category,
    active_subcategory_count: category.subcategories.filter(({ active }) => active).length,
    total_subcategory_count: category.subcategories.length,
  }))
}

/** Activates exactly these categories, and deactivates the others. */
export async function setCategoriesActiveBulk(storeId: string, activeIds: string[]): Promise<number> {
  await requireStoreContext(storeId, 'setting active categories')
  const data = unwrap(
    await backendClient.rpc('set_categories_active_bulk', {
      p_store_id: storeId,
      p_active_ids: activeIds,
    }),
    'Error in set_categories_active_bulk:',
  )
  await refreshCategoryCatalog(storeId)
  return data ?? 0
}

export async function getCategoryById(categoryId: string, storeId: string): Promise<Category | null> {
  await requireStoreContext(storeId, 'fetching category')
  // No match gives null instead of an error, and a category of another store looks the same as one
  // that does not exist.
  const category = unwrap(
    await backendClient
      .from('categories')
      .select('*')
      .eq('id', categoryId)
      .eq('store_id', storeId)
      .maybeSingle(),
    `Error fetching category with ID ${categoryId}:`,
  )
  await refreshCategoryCatalog(storeId)
  return category
}

/** The caller refreshes the catalogue cache. */
export async function updateCategory(
  categoryId: string,
  changes: RowChanges<'categories'>,
  storeId: string,
): Promise<Category> {
  await requireStoreContext(storeId, 'updating category')
  // The update must hit exactly one row of this store; with none, single() reports an error and
  // unwrap throws.
  return unwrap(
    await backendClient
      .from('categories')
      .update(changes)
      .eq('id', categoryId)
      .eq('store_id', storeId)
      .select('*')
      .single(),
    `Error updating category with ID ${categoryId}:`,
  )
}

/** Counts those at every depth. */
export async function getCategoryActiveSubcategoryCount(
  categoryId: string,
  storeId: string,
): Promise<number> {
  await requireStoreContext(storeId)
  // A head request brings the exact count without the rows. The count sits beside the data, so the
  // whole response is kept.
  const response = await backendClient
    .from('subcategories')
    .select('*', { count: 'exact', head: true })
    .eq('category_id', categoryId)
    .eq('store_id', storeId)
    .eq('active', true)
    .is('deleted_at', null)
  // Called only to throw on an error; its result is not needed.
  unwrap(response, 'Error counting active subcategories:')
  return response.count ?? 0
}
