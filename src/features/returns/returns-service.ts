/*
 * Reads and changes returns and their settings for one store, and wraps the reads as query
 * options. The functions set the store context before they touch the backend. Query keys start
 * with the store id and "returns", so a mutation can refresh one kind of data, such as the
 * settings, by its prefix. A stale time of 0 makes cached data count as outdated at once.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { containing } from '@/foundation/backend/search-filter'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { REPLACEMENT } from '@/services/returns/replacement'

export type ReturnSummary = Row<'returns_list'>

/**
 * The value "all" stands for no restriction in the three lists of choices, and an empty `search`
 * does the same for the text.
 */
export interface ReturnFilters {
  search: string
  channel: string
  status: string
  type: string
}

/**
 * Returns one page and the total. The exact count covers the rows that match the filters and not
 * just the page, which the pagination needs.
 */
export async function listReturns(storeId: string, { filters, from, to }: PageRequest<ReturnFilters>) {
  await setStoreContext(storeId)
  let query = backendClient
    .from('returns_list')
    .select('*', { count: 'exact' })
    .eq('store_id', storeId)
    .eq('environment', 'production')
  const { search, channel, status, type } = filters
  if (search) query = query.filter('search_text', 'typed', containing(search))
  if (channel !== 'all') query = query.eq('channel', channel)
  if (status !== 'all') query = query.eq('status', status)
  if (type !== 'all') query = query.eq('return_type', type)
  // Returns created at the same moment are ordered by id, since otherwise a row could appear on
  // two pages or on none. `range` includes both ends: 0 to 9 gives ten rows.
  const response = await query.order('created_at', { ascending: false }).order('id').range(from, to)
  return unwrapPage(response, 'Error fetching returns:')
}

export const returnsQuery = (storeId: string, request: PageRequest<ReturnFilters>) =>
  queryOptions({
    queryKey: [storeId, 'returns', 'list', request],
    queryFn: () => listReturns(storeId, request),
    staleTime: 0,
  })

/** One return with its customer, purchase and items; null when there is none. */
export async function getReturn(storeId: string, returnId: string) {
  await setStoreContext(storeId)
  // `maybeSingle` yields null when nothing matches, also when the id belongs to another store,
  // because the store is part of the condition.
  const row = unwrap(
    await backendClient
      .from('returns')
      .select(
        `*, customer:customers(name, email), original_sale:sales!returns_original_sale_id_fkey(id, total),
         online_order:online_orders(id, order_number, total_amount, payment_status, marketplace_order_group_id,
           customer_name, customer_email), return_items(*),
         ${REPLACEMENT}`,
      )
      .eq('id', returnId)
      .eq('store_id', storeId)
      .eq('environment', 'production')
      .order('product_name', { referencedTable: 'return_items' })
      .order('id', { referencedTable: 'return_items' })
      .maybeSingle(),
    'Error fetching returns:',
  )
  if (!row) return null

  // The return can be reviewed without SKUs and pictures.
  const { data: variants, error } = await backendClient
    // Not the catalogue: a size that the store no longer sells can still be exchanged for another.
    .from('product_variants')
    .select('id, product_id, sku, image, price, product:products(image)')
    .in(
      'id',
      row.return_items.flatMap((item) => item.inventory_id ?? []),
    )
  // Logged and not thrown. `variants` is then null, and the items below go without SKU, price and
  // product id.
  if (error) console.error('Error fetching inventory data:', error)
  // Keeps the items in their order and adds what the variant knows. A picture is looked for on the
  // item, then on its variant, then on the product. Media that is not an array becomes an empty
  // list, so callers can loop over it.
  const items = row.return_items.map((item) => {
    const variant = variants?.find(({ id }) => id === item.inventory_id)
    return {
      ...item,
      product_name: item.product_name || 'Unknown Product',
      sku: variant?.sku,
      product_id: variant?.product_id,
      price: variant?.price,
      image: item.image ?? variant?.image ?? variant?.product?.image,
      media: Array.isArray(item.media) ? item.media : [],
    }
  })
  return { ...row, return_items: items }
}

/**
 * Derived from what getReturn gives back, without the null, so the types follow when the query
 * changes.
 */
export type ReturnView = NonNullable<Awaited<ReturnType<typeof getReturn>>>
export type ReturnItemView = ReturnView['return_items'][number]

export const returnQuery = (storeId: string, returnId: string) =>
  queryOptions({
    queryKey: [storeId, 'returns', 'one', returnId],
    queryFn: () => getReturn(storeId, returnId),
    staleTime: 0,
  })

export async function getReturnStats(storeId: string, days = 30) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('get_return_stats', { p_store_id: storeId, p_days: days }))
}

export const returnStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'returns', 'stats'],
    queryFn: () => getReturnStats(storeId),
    staleTime: 0,
  })

export async function deletePendingReturn(storeId: string, returnId: string): Promise<void> {
  await setStoreContext(storeId)
  // Selecting the id makes the delete report what it removed. A delete that matches nothing is no
  // error to the database, so the empty list is the sign that it was refused.
  const deletedRows = unwrap(
    await backendClient
      .from('returns')
      .delete()
      .eq('id', returnId)
      .eq('environment', 'production')
      .select('id'),
    `Error deleting return with ID ${returnId}:`,
  )
  // The policy hides every other status from a delete.
  if (deletedRows.length === 0) throw new Error('Only pending returns can be deleted')
}

export async function getReturnSettings(storeId: string) {
  await setStoreContext(storeId)
  const { settings } = unwrap(
    await backendClient.from('stores').select('settings').eq('id', storeId).single(),
  )
  // `Object` turns null settings into an empty object, so that taking fields from them does not
  // throw.
  const { returns_enabled, returns_window_days }: Record<string, unknown> = Object(settings)
  // A setting that is absent becomes NaN and ends as null below, like 0 or a negative number does.
  // 12.7 becomes 12.
  const days = Math.floor(Number(returns_window_days))
  // Only the boolean true switches returns on; the text "true" leaves them off.
  return { isEnabled: returns_enabled === true, windowDays: Number.isFinite(days) && days > 0 ? days : null }
}

export const returnSettingsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'returns', 'settings'],
    queryFn: () => getReturnSettings(storeId),
    staleTime: 0,
  })

/** Null lifts the limit. */
export async function setReturnsWindowDays(storeId: string, days: number | null): Promise<void> {
  // Written as a negated range so that NaN is refused too, as both of its comparisons are false.
  if (days !== null && !(days >= 1 && days <= 365))
    throw new Error('A returns window must be between 1 and 365 days.')
  await setStoreContext(storeId)
  // An undefined value is dropped from the JSON of the request, so clearing the window calls the
  // function without `p_days`.
  const p_days = days === null ? undefined : Math.floor(days)
  unwrap(await backendClient.rpc('set_returns_window_days', { p_store_id: storeId, p_days }))
}
