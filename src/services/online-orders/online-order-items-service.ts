/*
 * Reads and writes the lines of online orders, and reads what each product has sold, within one
 * store. Reads of lines go through list, deletions through remove and insertions through
 * createMultiple, so the store filter and the checks sit in one place for each. Every path awaits
 * requireStoreContext before its query.
 */
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { NewRow, RowChanges } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { unwrap } from '@/foundation/backend/unwrap'

type NewItem = Omit<NewRow<'online_order_items'>, 'store_id'>
type ItemMatch = { id?: string; order_id?: string }

const items = () => backendClient.from('online_order_items')
const summaries = (storeId: string) =>
  backendClient.from('online_product_sales_summary').select('*').eq('store_id', storeId)
/**
 * The store and the environment come last, so nothing in `match` can replace them.
 */
const inStore = (storeId: string, match: ItemMatch) => ({
  ...match,
  store_id: storeId,
  environment: 'production',
})

async function list(storeId: string, match: ItemMatch = {}) {
  await requireStoreContext(storeId)
  return unwrap(
    await items()
      .select('*')
      .match(inStore(storeId, match))
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

async function remove(storeId: string, match: ItemMatch): Promise<void> {
  await requireStoreContext(storeId)
  // A deletion that was skipped looks like one that worked, so the same match is read again
  // afterwards. An id that never existed passes, because only lines that remain raise the error.
  unwrap(await items().delete().match(inStore(storeId, match)))
  // Row-level security skips the lines of a settled order without an error.
  if ((await list(storeId, match)).length > 0)
    throw new Error('The lines of this order can no longer be changed.')
}

async function createMultiple(lines: NewItem[], storeId: string) {
  await requireStoreContext(storeId)
  // The store given as an argument wins over one that a line may carry.
  const rows = lines.map((line) => ({ ...line, store_id: storeId }))
  // In a bulk insert, a column that only some lines fill would be null in the others. With this
  // option they take the column's default.
  return unwrap(await items().insert(rows, { defaultToNull: false }).select())
}

/** Lines can be written until their order has moved money or goods. */
export const OnlineOrderItemsService = {
  createMultiple,
  create: async (line: NewItem, storeId: string) => (await createMultiple([line], storeId))[0],
  getAll: (storeId: string) => list(storeId),
  getByOrderId: (orderId: string, storeId: string) => list(storeId, { order_id: orderId }),
  delete: (id: string, storeId: string) => remove(storeId, { id }),
  deleteByOrderId: (orderId: string, storeId: string) => remove(storeId, { order_id: orderId }),

  async update(id: string, changes: RowChanges<'online_order_items'>, storeId: string) {
    await requireStoreContext(storeId)
    // Gives null, not an error, when no line of this store was changed.
    return unwrap(await items().update(changes).match(inStore(storeId, { id })).select().maybeSingle())
  },

  async getTotalQuantitySoldByProduct(productId: string, storeId: string): Promise<number> {
    await requireStoreContext(storeId)
    // Without a product there is nothing to look up. A product that has no summary row also counts
    // as 0.
    if (!productId) return 0
    return (
      unwrap(await summaries(storeId).eq('product_id', productId).maybeSingle())?.total_quantity_sold ?? 0
    )
  },

  async getSalesSummaryByStore(storeId: string) {
    await requireStoreContext(storeId)
    // Keyed by product. One without a summary row is absent here, so callers have to supply their
    // own zero.
    return new Map(
      unwrap(await summaries(storeId)).map(({ product_id, total_quantity_sold, total_revenue }) => [
        product_id,
        { total_quantity_sold, total_revenue },
      ]),
    )
  },
}
