/*
 * Reads, creates, changes, deletes and restores a store's subcategories. Requests are tied to the
 * store id, and reads and edits of the table pass over soft-deleted rows. Changes made here are
 * followed by a refresh of the catalogue cache, from which getSubcategories answers. Work on a
 * whole branch is done either by database functions or, when a product is saved, by walking up the
 * parents in memory. Creation leans on the database's unique names: it tries the insert and looks
 * for the existing row only after a conflict.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { inBatches } from '@/foundation/backend/in-batches'
import type { NewRow, RowChanges } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { readCatalog, refreshCatalog } from '@/services/catalog-cache'
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'
import { type Subcategory, withAncestors } from '@/services/taxonomy/subcategory-tree'

/**
 * The embedded category is one object, not a list, since a subcategory belongs to a single
 * category.
 */
export interface FiledSubcategory extends Subcategory {
  categories: { id: string; name: string } | null
}

/**
 * The store id is left out because the creating functions add it from their own argument.
 */
export type NewSubcategory = Pick<NewRow<'subcategories'>, 'name' | 'category_id'> &
  Partial<Pick<NewRow<'subcategories'>, 'description' | 'parent_id' | 'image' | 'active'>>

/**
 * When a batch fails, created and skipped add up to less than the rows given; the difference is
 * the rows of the failed batches.
 */
export interface BatchCreateResult {
  created: number
  /** Rows left out because the category has their name already. */
  skipped: number
  /**
   * One message for a failed batch, not one for each of its rows.
   */
  errors: string[]
}

export interface ActiveChainResult {
  reactivated: number
  /** The categories of the subcategory and its ancestors. */
  categoryIds: string[]
}

/**
 * Queries that return a FiledSubcategory must select this, or the categories field would be
 * missing.
 */
const WITH_CATEGORY = '*, categories(id, name)'
/**
 * Rows in one insert: 250 new rows take three requests of 100, 100 and 50.
 */
const ROWS_AT_ONCE = 100

const refreshSubcategoryCatalog = (storeId: string) =>
  refreshCatalog(['subcategories'], storeId, 'subcategory')

/** From the catalogue cache. */
export async function getSubcategories(storeId: string, categoryId?: string): Promise<Subcategory[]> {
  await requireStoreContext(storeId, 'fetching subcategories')
  // The cached list covers the whole store, so a category is picked out in memory. Without a
  // category id the list is returned as it is.
  const subcategories = await readCatalog('subcategories', storeId)
  return categoryId ? subcategories.filter((one) => one.category_id === categoryId) : subcategories
}

/** From the table, by category and name. */
export async function getAllSubcategories(storeId: string, categoryId?: string): Promise<FiledSubcategory[]> {
  await requireStoreContext(storeId, 'fetching all subcategories')
  // Nothing is sent until the query is awaited, so the category filter can still be added below.
  const subcategoryRows = backendClient
    .from('subcategories')
    .select(WITH_CATEGORY)
    .eq('store_id', storeId)
    .is('deleted_at', null)
  return unwrap(
    await (categoryId ? subcategoryRows.eq('category_id', categoryId) : subcategoryRows)
      .order('category_id')
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching all subcategories:',
  )
}

/**
 * Finds the live subcategory whose name caused a conflict, ignoring case. The pattern may match
 * too much but not too little: '50% *sale*' becomes '50\% _sale_', where an underscore stands for
 * any one character, so '50% -sale-' would be found as well.
 */
async function findByName(
  name: string,
  categoryId: string,
  storeId: string,
): Promise<FiledSubcategory | undefined> {
  // A star stands for any text in a pattern and has no escape; the exact name is picked from what it finds.
  const pattern = name.replace(/[\\%_]/g, '\\$&').replaceAll('*', '_')
  // An error is not reported here. The caller then gets undefined and throws the error of its own
  // insert, which says more.
  const { data } = await backendClient
    .from('subcategories')
    .select(WITH_CATEGORY)
    .eq('store_id', storeId)
    .eq('category_id', categoryId)
    .is('deleted_at', null)
    .ilike('name', pattern)
  // Picks the exact name from the matches, with case ignored as in the search.
  return data?.find((one) => one.name.toLowerCase() === name.toLowerCase())
}

/** Returns the existing subcategory if the category already has one with this name. */
export async function createSubcategory(fields: NewSubcategory, storeId: string): Promise<FiledSubcategory> {
  await requireStoreContext(storeId, 'creating subcategory')
  // For a backend that keeps the store context in the session.
  await backendClient.rpc('set_store_context', { p_store_id: storeId })
  // Inserting first lets the database decide whether the name is free, so two people creating it
  // at the same moment still end up with one row. Checking beforehand would leave a gap between
  // the check and the insert.
  const { data, error } = await backendClient
    .from('subcategories')
    .insert({ ...fields, store_id: storeId })
    .select(WITH_CATEGORY)
    .single()
  let subcategory: FiledSubcategory | null | undefined = data
  // After a conflict the existing row is returned unchanged; the other fields of the request are
  // not written to it.
  if (error && isUniqueViolation(error)) {
    await backendClient.rpc('set_store_context', { p_store_id: storeId })
    subcategory = await findByName(fields.name, fields.category_id, storeId)
  }
  // Reached by other errors, such as an unknown category, and by a conflict whose row could not be
  // found. The backend's error is thrown as it came, so callers can still read its code.
  if (!subcategory) {
    console.error('Error creating subcategory:', error)
    throw error
  }
  await refreshSubcategoryCatalog(storeId)
  return subcategory
}

/** Changing the category also moves the descendants, unless a name there is taken. */
export async function updateSubcategory(
  subcategoryId: string,
  changes: RowChanges<'subcategories'>,
  storeId: string,
): Promise<FiledSubcategory> {
  await requireStoreContext(storeId, 'updating subcategory')
  // A deleted subcategory matches no row, so single() makes the call fail instead of changing
  // something hidden.
  const subcategory = unwrap(
    await backendClient
      .from('subcategories')
      .update(changes)
      .eq('id', subcategoryId)
      .eq('store_id', storeId)
      .is('deleted_at', null)
      .select(WITH_CATEGORY)
      .single(),
    `Error updating subcategory with ID ${subcategoryId}:`,
  )
  await refreshSubcategoryCatalog(storeId)
  return subcategory
}

/** Activates a subcategory and its ancestors, for a product that is being saved into it. Never throws. */
export async function ensureSubcategoryActiveChain(
  subcategoryId: string | null | undefined,
  storeId: string,
): Promise<ActiveChainResult> {
  // A product without a subcategory is a normal case and costs no request.
  if (!subcategoryId || !storeId) return { reactivated: 0, categoryIds: [] }
  await setStoreContext(storeId)
  // The depth of the chain is not known beforehand. One read of the store's live rows replaces a
  // request for each level.
  const all = await backendClient
    .from('subcategories')
    .select('id, parent_id, category_id, active')
    .eq('store_id', storeId)
    .is('deleted_at', null)
    .limit(DEFAULT_QUERY_CAP)
  if (!all.data) {
    console.warn('ensureSubcategoryActiveChain read (non-fatal):', all.error?.message)
    return { reactivated: 0, categoryIds: [] }
  }

  // Runs from the subcategory up to its topmost ancestor and ends at a loop. An id that is not
  // among the rows gives an empty chain, and so no changes and no categories.
  const chain = withAncestors(subcategoryId, all.data)
  // Returned even if nothing was off or the update failed: the categories are not touched here,
  // and one may be off although its subcategories are on.
  const categoryIds = [...new Set(chain.map((one) => one.category_id))]
  const off = chain.filter((one) => one.active === false).map((one) => one.id)
  // Saving into a chain that is already on ends here, without an update or a refresh.
  if (off.length === 0) return { reactivated: 0, categoryIds }
  const { data, error } = await backendClient
    .from('subcategories')
    .update({ active: true })
    .in('id', off)
    .eq('store_id', storeId)
    .select('id')
  if (error) {
    console.warn('ensureSubcategoryActiveChain update (non-fatal):', error.message)
    return { reactivated: 0, categoryIds }
  }
  if (data.length > 0) await refreshSubcategoryCatalog(storeId)
  return { reactivated: data.length, categoryIds }
}

/** Its children become top-level, and its products lose it. It can be restored for 90 days. */
export async function deleteSubcategory(subcategoryId: string, storeId: string): Promise<true> {
  await requireStoreContext(storeId, 'deleting subcategory')
  // A refusal comes back as a flag, which is turned into an error below so that callers cannot
  // miss it.
  const { ok } = await softDeleteRow('subcategories', subcategoryId, storeId)
  if (ok) return true
  const error = new Error('This subcategory could not be deleted — it may already have been removed.')
  console.error(`Error deleting subcategory with ID ${subcategoryId}:`, error)
  throw error
}

export async function restoreSubcategory(subcategoryId: string, storeId: string): Promise<true> {
  // The thrown message is meant for the user; the reason goes along as the cause. A restore is
  // refused, for example, when a new subcategory has taken the name meanwhile.
  const { ok, reason } = await restoreRow('subcategories', subcategoryId, storeId)
  if (ok) return true
  throw new Error(
    'This subcategory could not be restored — it may already be back, or the 90-day window has passed.',
    { cause: reason },
  )
}

/** Changes this subcategory alone; its descendants keep their state. */
export async function setSubcategoryActive(
  subcategoryId: string,
  storeId: string,
  active: boolean,
): Promise<Subcategory> {
  await requireStoreContext(storeId, 'toggling subcategory active status')
  // With maybeSingle() a missing row arrives as null, which allows the plainer message below.
  const subcategory = unwrap(
    await backendClient
      .from('subcategories')
      .update({ active })
      .eq('id', subcategoryId)
      .eq('store_id', storeId)
      .is('deleted_at', null)
      .select('*')
      .maybeSingle(),
    'Error toggling subcategory active status:',
  )
  if (!subcategory) throw new Error('Subcategory not found or does not belong to this store')
  await refreshSubcategoryCatalog(storeId)
  return subcategory
}

/** Changes the subcategory and its descendants. */
export async function setSubcategoryActiveCascade(
  subcategoryId: string,
  storeId: string,
  active: boolean,
): Promise<number> {
  await requireStoreContext(storeId)
  // The database function finds the descendants itself, so the caller needs no loaded tree.
  const data = unwrap(
    await backendClient.rpc('set_subcategory_active_cascade', {
      p_id: subcategoryId,
      p_store_id: storeId,
      p_active: active,
    }),
  )
  await refreshSubcategoryCatalog(storeId)
  return data ?? 0
}

/** Activates the subcategory, its ancestors and its category. */
export async function activateSubcategoryWithAncestors(
  subcategoryId: string,
  storeId: string,
): Promise<number> {
  await requireStoreContext(storeId)
  const data = unwrap(
    await backendClient.rpc('activate_subcategory_with_ancestors', {
      p_id: subcategoryId,
      p_store_id: storeId,
    }),
  )
  // The category may have been switched on too, so both cached lists are renewed.
  await refreshCatalog(['subcategories', 'categories'], storeId, 'subcategory')
  return data ?? 0
}

export async function getSubcategoryById(
  subcategoryId: string,
  storeId: string,
): Promise<FiledSubcategory | null> {
  await requireStoreContext(storeId, 'fetching subcategory')
  // Gives null alike for an unknown id, a deleted subcategory and one of another store.
  return unwrap(
    await backendClient
      .from('subcategories')
      .select(WITH_CATEGORY)
      .eq('id', subcategoryId)
      .eq('store_id', storeId)
      .is('deleted_at', null)
      .maybeSingle(),
    `Error fetching subcategory with ID ${subcategoryId}:`,
  )
}

export async function getSubcategoryProductCount(subcategoryId: string, storeId: string): Promise<number> {
  await requireStoreContext(storeId, 'counting subcategory products')
  // Only the number is asked for, not the products; deleted products do not count.
  const response = await backendClient
    .from('products')
    .select('*', { count: 'exact', head: true })
    .eq('subcategory_id', subcategoryId)
    .eq('store_id', storeId)
    .is('deleted_at', null)
  unwrap(response, 'Error counting subcategory products:')
  return response.count ?? 0
}

/**
 * Rows of a batch cannot choose their state: they are inserted as active.
 */
type BatchRow = Omit<NewSubcategory, 'image' | 'active'>

/**
 * The key by which new and stored rows are compared. Case is dropped, so 'Boots' and 'BOOTS' in
 * one category are the same name, while two categories may each have one.
 */
const nameInCategory = (row: { category_id: string; name: string }) =>
  `${row.category_id}-${row.name.toLowerCase()}`

/** Creates many at once, skipping names that their category already has. Failures are listed in `errors`. */
export async function batchCreateSubcategories(
  rows: readonly BatchRow[],
  storeId: string,
): Promise<BatchCreateResult> {
  await requireStoreContext(storeId, 'batch creating subcategories')
  // Filled in step by step, so what was created before a failure is still reported.
  const result: BatchCreateResult = { created: 0, skipped: 0, errors: [] }
  if (rows.length === 0) return result
  // The store check stands before this block, so a missing store rejects, while later failures end
  // up in the result.
  try {
    const existingResponse = await backendClient
      .from('subcategories')
      .select('name, category_id')
      .eq('store_id', storeId)
      .is('deleted_at', null)
    const existingNames = new Set(existingResponse.data?.map(nameInCategory))
    const newRows = rows.filter((row) => !existingNames.has(nameInCategory(row)))
    result.skipped = rows.length - newRows.length
    // Batches go one after the other. One insert is stored as a whole or not at all, so a refused
    // row costs its batch, and the next batches are still tried.
    for (const batch of inBatches(newRows, ROWS_AT_ONCE)) {
      const { data, error } = await backendClient
        .from('subcategories')
        .insert(batch.map((row) => ({ ...row, store_id: storeId, active: true })))
        .select('id')
      if (error) {
        console.error('Batch insert error:', error)
        result.errors.push(error.message)
      } else result.created += data.length
    }
    // Once for the whole run, not for each batch, and not at all if every name was there already.
    if (newRows.length > 0) await refreshSubcategoryCatalog(storeId)
  } catch (error) {
    console.error('Error in batch create subcategories:', error)
    result.errors.push(getErrorMessage(error, 'Unknown error'))
  }
  return result
}
