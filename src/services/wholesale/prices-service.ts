/*
 * Manages what wholesale buyers can see and what they pay: price lists with their items, and
 * catalogues with their variants and assignments. Creating and assigning are written to bear a
 * retry, through ids chosen by the caller, upserts or a lookup before the insert. Reads and writes
 * set the store context first and are tied to the store by inStore, store_id or an RPC argument.
 * Which price applies is left to the backend. The query builders at the end combine lists, item
 * counts and buyers for the screens.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { inStore } from '@/foundation/backend/production'
import type { NewRow, Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { listBusinessUnits, listBuyerAccounts } from './buyers-service'
import { NEWEST_FIRST, wholesaleQuery } from './wholesale-scope'

export type B2BPriceList = Row<'b2b_price_lists'>
export type B2BCatalog = Row<'b2b_catalogs'>
export type B2BCatalogAssignment = Row<'b2b_catalog_assignments'>
type CatalogFields = Pick<B2BCatalog, 'name' | 'description' | 'is_default'>

/** The variants that match a search, or those with these ids. */
export const variantOptionsQuery = (storeId: string, searchOrIds: string | string[]) =>
  wholesaleQuery(storeId, ['variants', searchOrIds], async () => {
    await setStoreContext(storeId)
    // The type of the argument picks the filter: a string, even an empty one, is a search, and an
    // array is a list of ids. The argument is also part of the key, so each search is kept apart.
    const filter = typeof searchOrIds === 'string' ? { p_search: searchOrIds } : { p_ids: searchOrIds }
    return unwrap(await backendClient.rpc('b2b_variant_options', { p_store_id: storeId, ...filter }))
  })

async function countItems(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_item_counts', { p_store_id: storeId }))
}

async function listWholesalePriceLists(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient.from('b2b_price_lists').select().match(inStore(storeId))
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

/** Pass the same `id` when retrying, and the list is created once, with the name that was typed last. */
export async function createWholesalePriceList(
  storeId: string,
  { id, ...input }: Pick<B2BPriceList, 'id' | 'name' | 'currency' | 'is_default'>,
): Promise<B2BPriceList> {
  await setStoreContext(storeId)
  // Both the insert and the rename after a clash start from this table reference.
  const lists = backendClient.from('b2b_price_lists')
  const response = await lists
    .insert({ ...input, id, store_id: storeId })
    .select()
    .single()
  // A unique violation has two possible causes: this id exists already, or the list clashes with
  // another one as the default. The rename tells them apart, since it finds a row only in the
  // first case. The second case tries again with is_default false, so that branch can't be taken
  // twice.
  if (response.error && isUniqueViolation(response.error)) {
    // Only the name is updated; currency and is_default stay as the first call stored them.
    const renamed = lists.update({ name: input.name }).match({ id, ...inStore(storeId) })
    // maybeSingle gives null when no row has this id, where single would give an error.
    const { data } = await renamed.select().maybeSingle()
    if (data) return data
    // A colleague has made the store's first list meanwhile, which is the default.
    if (input.is_default) return createWholesalePriceList(storeId, { ...input, id, is_default: false })
  }
  // Any other error ends up here with the original response, as does a clash that neither branch
  // settled.
  return unwrap(response)
}

export async function listPriceListItems(storeId: string, listId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_price_list_items')
    .select('*, product_variants(name, products(name))')
    .match({ ...inStore(storeId), price_list_id: listId })
  // The label joins product and variant names: "Shirt" and "Large" read "Shirt — Large". A variant
  // called "Default" adds nothing, so only "Shirt" is left. Without a product name, the first 8
  // characters of the variant id stand in.
  return unwrap(await rows.order('created_at').limit(DEFAULT_QUERY_CAP)).map(
    ({ product_variants: variant, ...item }) => ({
      ...item,
      label: [
        variant?.products?.name ?? `${item.variant_id.slice(0, 8)}…`,
        variant?.name !== 'Default' && variant?.name,
      ]
        .filter(Boolean)
        .join(' — '),
    }),
  )
}

export async function upsertPriceListItem(
  storeId: string,
  item: Omit<NewRow<'b2b_price_list_items'>, 'store_id'>,
) {
  await setStoreContext(storeId)
  // The defaults come first so that the item can override them, and store_id comes last so that it
  // can't. They are written on an update too: saving an existing item without moq sets it back to
  // 1.
  const row = { moq: 1, pack_size: 1, tier_breaks: [], ...item, store_id: storeId }
  // A variant has one row per price list, so saving it again changes that row.
  unwrap(
    await backendClient.from('b2b_price_list_items').upsert(row, { onConflict: 'price_list_id,variant_id' }),
  )
}

export async function resolveWholesalePrice(
  storeId: string,
  input: { variantId: string; quantity: number; accountId?: string },
) {
  await setStoreContext(storeId)
  // Without an accountId the argument isn't sent, and the price is resolved for no particular
  // buyer.
  const rows = unwrap(
    await backendClient.rpc('b2b_resolve_price', {
      p_store_id: storeId,
      p_variant_id: input.variantId,
      p_quantity: input.quantity,
      p_buyer_account_id: input.accountId,
    }),
  )
  // The RPC returns a set of rows. The first is the answer, and null means that no price was
  // found.
  return rows[0] ?? null
}

async function listWholesaleCatalogs(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('b2b_catalogs')
      .select()
      .match(inStore(storeId))
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** Sent again with the same `id`, it changes the catalogue that the first call made. */
export async function createWholesaleCatalog(storeId: string, input: CatalogFields & { id: string }) {
  await setStoreContext(storeId)
  // With no conflict columns named, the upsert goes by the primary key, which is what makes a
  // repeated id an update.
  return unwrap(
    await backendClient
      .from('b2b_catalogs')
      .upsert({ ...input, store_id: storeId })
      .select()
      .single(),
  )
}

export async function updateWholesaleCatalog(
  storeId: string,
  { id, ...patch }: Partial<CatalogFields> & { id: string },
) {
  await setStoreContext(storeId)
  // Only the fields present in the patch change. An id that isn't in this store matches no row,
  // which single() reports as an error.
  return unwrap(
    await backendClient
      .from('b2b_catalogs')
      .update(patch)
      .match({ id, ...inStore(storeId) })
      .select()
      .single(),
  )
}

export async function deleteWholesaleCatalog(storeId: string, id: string) {
  await setStoreContext(storeId)
  // The deleted id is read back so that deleting nothing fails instead of passing unnoticed.
  unwrap(
    await backendClient
      .from('b2b_catalogs')
      .delete()
      .match({ id, ...inStore(storeId) })
      .select('id')
      .single(),
  )
}

export async function listCatalogVariantIds(storeId: string, catalogId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_catalog_variant_ids', { p_store_id: storeId, p_catalog_id: catalogId }),
  )
}

/** `seen` is the selection that an editor loaded: what others have added or taken out since then stays so. */
export async function saveCatalogItems(
  storeId: string,
  { catalogId, seen, variantIds }: { catalogId: string; seen?: string[]; variantIds: string[] },
) {
  await setStoreContext(storeId)
  // The stored selection is read again just before saving, as it may have changed since the editor
  // loaded it. Without seen, variantIds replaces whatever is there. An empty seen array still
  // counts as given, so a catalogue that was loaded empty is merged too.
  const chosen = seen
    ? mergedSelection(await listCatalogVariantIds(storeId, catalogId), seen, variantIds)
    : variantIds
  // The RPC takes the complete selection, not the differences: a variant missing from chosen is
  // taken out.
  unwrap(
    await backendClient.rpc('b2b_replace_catalog_items', {
      p_store_id: storeId,
      p_catalog_id: catalogId,
      p_variant_ids: chosen,
    }),
  )
}

async function listCatalogAssignments(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient.from('b2b_catalog_assignments').select().match(inStore(storeId))
  return unwrap(await rows.order('created_at').limit(DEFAULT_QUERY_CAP))
}

/** Whoever is on the catalogue already stays on it once, also when this is tried again. */
export async function assignCatalog(
  storeId: string,
  input: Omit<NewRow<'b2b_catalog_assignments'>, 'store_id'>,
) {
  await setStoreContext(storeId)
  const row = { ...input, store_id: storeId }
  // The same object is the filter here and the new row below, so an assignment counts as existing
  // when it agrees in the columns given. One row is enough to know.
  const assigned = unwrap(
    await backendClient.from('b2b_catalog_assignments').select('id').match(row).limit(1),
  )
  if (assigned.length === 0) unwrap(await backendClient.from('b2b_catalog_assignments').insert(row))
}

export async function unassignCatalog(storeId: string, ids: string[]) {
  // With nothing to remove, no request is made.
  if (ids.length === 0) return
  await setStoreContext(storeId)
  const rows = backendClient.from('b2b_catalog_assignments').delete().match(inStore(storeId))
  // Ids that are already gone or belong to another store are passed over without an error, unlike
  // when a catalogue is deleted.
  unwrap(await rows.in('id', ids))
}

export const priceListsQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['price-lists'], async () => {
    // The counts come from one call for the whole store, which spares a request per list.
    const [lists, counts] = await Promise.all([listWholesalePriceLists(storeId), countItems(storeId)])
    return { lists, counts }
  })

/**
 * The list id is needed besides the store id, hence the wrapping function. It is also in the key,
 * so each list is kept apart.
 */
export const priceListItemsQuery = (storeId: string, listId: string) =>
  wholesaleQuery(storeId, ['price-list', listId], () => listPriceListItems(storeId, listId))

export const cataloguesQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['catalogues'], async () => {
    // Assignments refer to others by id, so accounts and business units are loaded with them to
    // show who is on a catalogue. If one of the five reads fails, the whole query does.
    const [catalogs, assignments, accounts, units, counts] = await Promise.all([
      listWholesaleCatalogs(storeId),
      listCatalogAssignments(storeId),
      listBuyerAccounts(storeId),
      listBusinessUnits(storeId),
      countItems(storeId),
    ])
    return { catalogs, assignments, accounts, units, counts }
  })
