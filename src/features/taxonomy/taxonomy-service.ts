/*
 * Loads and changes a store's categories and subcategories for the taxonomy screens. The query
 * options wrap the loaders, with the store id first in each key, so that stores never share cached
 * data. The writing functions put several service calls in a fixed order, since later steps need
 * what earlier ones stored. Starter templates are fetched on demand and then created level by
 * level, parents before children.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { inBatches } from '@/foundation/backend/in-batches'
import type { RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { refreshCatalog } from '@/services/catalog-cache'
import { uploadAsChosen } from '@/services/media/uploads'
import { listDeletedRows } from '@/services/soft-deletion'
import {
  type Category,
  getAllCategories,
  getCategories,
  updateCategory,
} from '@/services/taxonomy/category-service'
import {
  batchCreateSubcategories,
  type FiledSubcategory,
  getAllSubcategories,
  setSubcategoryActiveCascade,
  updateSubcategory,
} from '@/services/taxonomy/subcategory-service'
import type { StarterSubcategory } from './starter-subcategories/template'
import { inOrder } from './subcategory-rows'

export interface Taxonomy {
  categories: Category[]
  subcategories: FiledSubcategory[]
}

async function getTaxonomy(storeId: string): Promise<Taxonomy> {
  const [categories, subcategories] = await Promise.all([
    getCategories(storeId),
    getAllSubcategories(storeId),
  ])
  // Sorted once here, so filterSubcategories, which keeps the order of its input, needs no sorting
  // of its own.
  return { categories, subcategories: inOrder(subcategories) }
}

export const taxonomyQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'subcategories', 'taxonomy'],
    queryFn: () => getTaxonomy(storeId),
    staleTime: 0,
  })

/**
 * Shares the start of its key with taxonomyQuery, so invalidating [storeId, 'subcategories']
 * reaches both.
 */
export const deletedSubcategoriesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'subcategories', 'deleted'],
    queryFn: () =>
      listDeletedRows<'subcategories', FiledSubcategory>('subcategories', storeId, '*, categories(id, name)'),
    staleTime: 0,
  })

/** Never cached: the picker saves every category's state, so it must not start from an outdated one. */
export const categoryPickerQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'category-picker'],
    queryFn: () => getAllCategories(storeId),
    gcTime: 0,
  })

/** The products that shoppers see, and wouldn't without these categories. */
export async function countShownProducts(storeId: string, categoryIds: readonly string[]): Promise<number> {
  // Awaited before the first query, so that the store context is set when the requests run.
  await setStoreContext(storeId)
  let shownCount = 0
  // The ids go out in batches and the counts are added up. An id that is repeated in two batches
  // would have its products counted twice.
  for (const ids of inBatches(categoryIds)) {
    // A head request with an exact count brings back the number without the rows.
    const response = await backendClient
      .from('products')
      .select('*', { count: 'exact', head: true })
      .eq('store_id', storeId)
      .in('category_id', ids)
      .eq('is_active', true)
      .eq('is_online_enabled', true)
      .is('deleted_at', null)
    unwrap(response, 'Error counting the products of categories:')
    shownCount += response.count ?? 0
  }
  return shownCount
}

/** The templates are large, so they load on demand. A client store's agency adds its own. */
export async function loadStarterTemplates(storeId: string) {
  await setStoreContext(storeId)
  // The code chunk and the store's own templates don't depend on each other, so they load at the
  // same time.
  const [{ starterTemplatesWith }, response] = await Promise.all([
    import('./starter-subcategories/store-templates'),
    backendClient.rpc('store_starter_subcategories', { p_store_id: storeId }),
  ])
  return starterTemplatesWith(unwrap(response))
}

export const starterTemplatesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'starter-subcategories'],
    // With an infinite stale time, the templates are not fetched again on mount or focus while
    // they remain in the cache.
    queryFn: () => loadStarterTemplates(storeId),
    staleTime: Number.POSITIVE_INFINITY,
  })

/** A subcategory that moves to an inactive place is deactivated with its whole branch. */
export async function editSubcategory(
  storeId: string,
  id: string,
  changes: RowChanges<'subcategories'>,
  isPlaceActive: boolean,
) {
  // The move is saved first, and the decision rests on the active flag that the update returns,
  // not on what the caller believed it to be.
  const { name, active } = await updateSubcategory(id, changes, storeId)
  // A row that is already inactive needs no cascade and isn't reported as deactivated. An active
  // row in an active place is left alone too.
  const wasDeactivated = Boolean(active) && !isPlaceActive
  if (wasDeactivated) await setSubcategoryActiveCascade(id, storeId, false)
  return { name, wasDeactivated }
}

export interface ImageUpload {
  id: string
  file: File
}

export async function uploadCategoryImage(storeId: string, { id, file }: ImageUpload): Promise<void> {
  // The upload has to finish first, because the row stores its result. If it fails, the row keeps
  // its former image.
  const image = await uploadAsChosen(file, { storeId, categoryId: id })
  await updateCategory(id, { image }, storeId)
  await refreshCatalog(['categories'], storeId, 'category')
}

export async function uploadSubcategoryImage(storeId: string, { id, file }: ImageUpload): Promise<void> {
  const image = await uploadAsChosen(file, { storeId, subcategoryId: id })
  await updateSubcategory(id, { image }, storeId)
}

/** Creates the chosen templates and their children. Existing names are skipped, so a retry is safe. */
export async function createStarterSubcategories(
  storeId: string,
  categoryId: string,
  chosen: readonly StarterSubcategory[],
) {
  // Only the chosen templates themselves are created here. Their children need the ids of these
  // rows, so they wait for the loop.
  const result = await batchCreateSubcategories(
    chosen.map(({ name, description }) => ({ name, description, category_id: categoryId })),
    storeId,
  )
  let parents = chosen
  // Each pass creates one level. For Boots > Winter > Lined, Boots is created above, the first
  // pass adds Winter, the second adds Lined, and then no children are left.
  while (parents.some(({ children }) => children?.length)) {
    const isTop = parents === chosen
    // Ids are read back from the store, so a parent that existed before is found as well as a new
    // one. The first pass looks only at top-level rows and later ones only at nested rows, so a
    // nested row can't pass for a top-level one of the same name.
    const ids = new Map(
      (await getAllSubcategories(storeId, categoryId))
        .filter((row) => !row.parent_id === isTop)
        .map((row) => [row.name.toLowerCase(), row.id]),
    )
    // Children of a parent that isn't found are left out, with everything below them. The spread
    // keeps each child's own children for the next pass.
    const level = parents.flatMap(({ name, children = [] }) => {
      const parent_id = ids.get(name.toLowerCase())
      return parent_id ? children.map((child) => ({ ...child, parent_id })) : []
    })
    const nested = await batchCreateSubcategories(
      level.map(({ name, description, parent_id }) => ({
        name,
        description,
        parent_id,
        category_id: categoryId,
      })),
      storeId,
    )
    // Every level adds to the first result, so the caller gets one total and one list of errors.
    result.created += nested.created
    result.errors.push(...nested.errors)
    parents = level
  }
  return result
}
