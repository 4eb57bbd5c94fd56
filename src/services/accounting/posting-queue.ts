/*
 * Works through the sales and paid online orders that wait to be posted to the books. A tick takes
 * one table after the other: it fetches the oldest candidates, keeps those that are due, and
 * claims, posts and completes them one at a time, or records the failure on the row. Entries are
 * looked up by reference before they are created, so a row that failed halfway can be taken again
 * and gets just what it still lacks. The claim in the database keeps two pages off the same row,
 * while a flag in this module keeps ticks of one page from overlapping.
 */
import {
  backendClient,
  getGlobalStoreContext,
  isSuperAdminWildcardActive,
} from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  createCOGSAccountingEntry,
  createOnlineOrderAccountingEntry,
  createOnlineOrderCOGSAccountingEntry,
  createSaleAccountingEntry,
} from '@/services/accounting/accounting-integration-service'
import { forStore, type JournalReferenceType } from '@/services/accounting/posting-engine'
import {
  claimPosting,
  fetchPendingOnlineOrders,
  fetchPendingSales,
  isPostingDue,
  markPostingComplete,
  markPostingFailed,
  type PendingOnlineOrder,
  type PendingSale,
  type PostingTable,
} from '@/services/accounting/posting-rows'

const POSTING_BATCH_SIZE = 10

/** The entry that a record has in the books; a failed look counts as none, since the books take no second one. */
export async function findJournalEntryByReference(
  referenceId: string,
  referenceType: JournalReferenceType,
  storeId: string,
): Promise<Row<'journal_entries'> | null> {
  // With no match maybeSingle gives null and no error. More than one match is an error to it, so
  // that is logged and gives null as well.
  const { data, error } = await forStore(
    backendClient
      .from('journal_entries')
      .select('*')
      .eq('store_id', storeId)
      .eq('reference_type', referenceType)
      .eq('reference_id', referenceId),
    storeId,
  ).maybeSingle()
  if (error) console.error('Error checking existing journal entry:', error)
  return data
}

/** Posts what the books lack of a sale and marks it complete; throws on any failure. */
export async function postPendingSale(sale: PendingSale): Promise<void> {
  const { id, store_id: storeId } = sale
  if (!(await findJournalEntryByReference(id, 'SALE', storeId))) {
    await createSaleAccountingEntry(
      id,
      sale.total,
      sale.payment_method,
      storeId,
      sale.tax_amount,
      sale.subtotal_before_tax,
      sale.gift_card_amount,
      sale.discount_total,
    )
  }
  // Checked apart from the revenue: if an earlier attempt posted that and then threw, this one
  // goes straight to the cost.
  if (!(await findJournalEntryByReference(id, 'SALE_COGS', storeId))) {
    await createCOGSAccountingEntry(id, sale.sale_items, storeId)
  }
  await markPostingComplete('sales', id, storeId)
}

async function costedItems(orderId: string, storeId: string) {
  const items = unwrap(
    await forStore(
      backendClient
        .from('online_order_items')
        .select('variant_id, quantity, product_variants(cost_price)')
        .eq('order_id', orderId)
        .eq('store_id', storeId)
        .eq('environment', 'production'),
      storeId,
    ),
    'Error fetching online order items:',
  )
  return items
    .filter((item) => item.variant_id && item.quantity > 0)
    .map((item) => ({
      quantity: item.quantity,
      cost_price: item.product_variants ? item.product_variants.cost_price : 0,
    }))
}

/** The same for a paid online order. The revenue of a marketplace order is the marketplace's to post. */
export async function postPendingOnlineOrder(order: PendingOnlineOrder): Promise<void> {
  const { id, store_id: storeId } = order
  // The ->> in the query yields text or null: "12.50" becomes 12.5, while null, unreadable text
  // and negative amounts become 0.
  const giftCard = Math.max(0, Number(order.gift_card_discount) || 0)
  if (
    !order.marketplace_order_group_id &&
    !(await findJournalEntryByReference(id, 'ONLINE_ORDER', storeId))
  ) {
    // The gift card is taken out of the discount and passed on its own: a discount of 25 with a
    // gift card of 20 goes in as 5 and 20.
    await createOnlineOrderAccountingEntry(
      id,
      order.total_amount,
      order.payment_method,
      storeId,
      order.tax_amount,
      order.subtotal,
      Math.max(0, (order.discount_amount ?? 0) - giftCard),
      order.shipping_amount,
      giftCard,
    )
  }
  if (!(await findJournalEntryByReference(id, 'ONLINE_ORDER_COGS', storeId))) {
    const items = await costedItems(id, storeId)
    // An order without costed items gets no cost entry, yet is marked complete below.
    if (items.length) await createOnlineOrderCOGSAccountingEntry(id, items, storeId)
  }
  await markPostingComplete('online_orders', id, storeId)
}

interface PendingRow {
  id: string
  store_id: string
  accounting_retry_count: number | null
  last_retry_at: string | null
}

async function postBatch<Pending extends PendingRow>(
  table: PostingTable,
  fetchPending: (limit: number, storeId?: string) => Promise<Pending[]>,
  post: (row: Pending) => Promise<void>,
  storeId?: string,
): Promise<void> {
  // Twice the batch, to make up for rows that the check below drops: of 20 fetched with 4 not yet
  // due, 10 of the other 16 are tried.
  const rows = await fetchPending(2 * POSTING_BATCH_SIZE, storeId)
  const due = rows.filter((row) => isPostingDue(row.accounting_retry_count ?? 0, row.last_retry_at))
  // Stays true as long as no due row could be claimed.
  let isHeldUp = due.length > 0
  for (const row of due.slice(0, POSTING_BATCH_SIZE)) {
    try {
      if (!(await claimPosting(table, row.id, row.store_id))) continue
      isHeldUp = false
      await post(row)
    } catch (failure) {
      // A claim that throws, as one for an online order can, lands here too and counts as a
      // failure.
      const message = getErrorMessage(failure, 'Unknown error')
      try {
        await markPostingFailed(table, row.id, row.store_id, message, row.accounting_retry_count ?? 0)
      } catch (error) {
        // Logged only, so that the rest of the batch goes on. A claimed row then stays in
        // processing until its claim is old enough to be taken over.
        console.error('Error marking accounting failed:', error)
      }
    }
  }
  // The oldest may be another store's, where this user only reads.
  const openStore = getGlobalStoreContext()
  // The second pass names a store, so it cannot call itself again.
  if (isHeldUp && !storeId && openStore) await postBatch(table, fetchPending, post, openStore)
}

let ticking = false

/** Posts the sales and online orders whose turn it is. Never throws. */
export async function runPostingTick(): Promise<void> {
  // A tick that comes while another runs is dropped, not queued.
  if (ticking || isSuperAdminWildcardActive()) return
  ticking = true
  try {
    await postBatch('sales', fetchPendingSales, postPendingSale)
    await postBatch('online_orders', fetchPendingOnlineOrders, postPendingOnlineOrder)
  } catch {
    // The next tick takes up what this one left.
  } finally {
    ticking = false
  }
}
