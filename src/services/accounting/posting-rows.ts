import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import type { RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'
import { forStore } from '@/services/accounting/posting-engine'

/** The tables whose rows wait to be posted to the books. */
export type PostingTable = 'sales' | 'online_orders'

type PostingColumns = Pick<
  RowChanges<'sales'>,
  | 'accounting_status'
  | 'accounting_retry_count'
  | 'last_accounting_error'
  | 'last_retry_at'
  | 'accounting_completed_at'
  | 'updated_at'
>

const FAILURES_ALLOWED = 10
/** How long a row waits after its first failure, after its second and so on. */
const POSTING_BACKOFF_MINUTES = [1, 2, 5, 15, 30, 60, 180, 360, 720, 1440]
/** A claim this old was left behind by a page that closed. */
const CLAIM_MINUTES = 10

/** Other devices go by it too. */
const minutesAgo = (minutes: number) => new Date(serverNow() - minutes * 60_000).toISOString()
const waitAfter = (failures: number) => POSTING_BACKOFF_MINUTES[failures - 1] ?? 1440

export function isPostingDue(retryCount: number, lastRetryAt: string | null): boolean {
  return !retryCount || !lastRetryAt || new Date(lastRetryAt) <= new Date(minutesAgo(waitAfter(retryCount)))
}

/** The backend's sort key, so that rows backing off after a failure don't block those that are due. */
function dueRows(): string {
  const waited = POSTING_BACKOFF_MINUTES.slice(0, FAILURES_ALLOWED - 1).map(
    (minutes, index) =>
      `and(accounting_retry_count.eq.${index + 1},last_retry_at.lte.${minutesAgo(minutes)})`,
  )
  const due = ['accounting_retry_count.eq.0', 'last_retry_at.is.null', ...waited].join()
  return `and(accounting_status.eq.pending,or(${due})),${abandoned()}`
}

const abandoned = () => `and(accounting_status.eq.processing,updated_at.lt.${minutesAgo(CLAIM_MINUTES)})`

/** An order refunded before its turn is posted too: its refund and its returns reverse that entry. */
const PAID_ORDERS =
  'payment_status.eq.paid,and(payment_status.in.(refunded,partially_refunded),paid_at.not.is.null)'

/** In a suspended store nobody can post, and what waits there would hold up the others. */
const OPEN_STORES = 'store:stores!inner(is_active)'

/** The sales that are due for posting, oldest first, in one store or in every store that the signed-in user may read. */
export async function fetchPendingSales(limit = 10, storeId = '') {
  const { data, error } = await backendClient
    .from('sales')
    .select(`*, sale_items(*, product_variants(cost_price)), ${OPEN_STORES}`)
    .eq('store.is_active', true)
    .or(dueRows())
    .lt('accounting_retry_count', FAILURES_ALLOWED)
    .order('created_at')
    .limit(limit)
    .setHeader('x-store-context', storeId)
  if (error) {
    console.error('Error fetching pending sales:', error)
    return []
  }
  return data.map((sale) => ({
    ...sale,
    sale_items: sale.sale_items.map(({ product_variants: variant, ...item }) => ({
      ...item,
      cost_price: variant ? variant.cost_price : 0,
    })),
  }))
}

export async function fetchPendingOnlineOrders(limit = 10, storeId = '') {
  const { data, error } = await filterProduction(
    backendClient
      .from('online_orders')
      .select(
        `id, store_id, total_amount, subtotal, tax_amount, discount_amount, shipping_amount, payment_method, marketplace_order_group_id, accounting_retry_count, last_retry_at, gift_card_discount:attribution->discount_breakdown->>gift_card_discount, ${OPEN_STORES}`,
      ),
  )
    .eq('store.is_active', true)
    .or(PAID_ORDERS)
    .or(dueRows())
    .lt('accounting_retry_count', FAILURES_ALLOWED)
    .order('created_at')
    .limit(limit)
    .setHeader('x-store-context', storeId)
  if (error) {
    console.error('Error fetching pending online orders:', error)
    return []
  }
  return data
}

export type PendingSale = Omit<Awaited<ReturnType<typeof fetchPendingSales>>[number], 'store'>
export type PendingOnlineOrder = Awaited<ReturnType<typeof fetchPendingOnlineOrders>>[number]

/** The filter for a store's rows in the posting queue. */
export const postingRows = (table: PostingTable, storeId: string) =>
  table === 'online_orders' ? { store_id: storeId, environment: 'production' } : { store_id: storeId }

/** Every sale, but an online order only once it is paid: nothing is posted before, and it may never come to that. */
export const queuedRows = (table: PostingTable) =>
  table === 'online_orders' ? `accounting_status.in.(processing,complete),${PAID_ORDERS}` : 'id.not.is.null'

function changeRow(table: PostingTable, id: string, storeId: string, changes: PostingColumns) {
  return forStore(
    backendClient
      .from(table)
      .update(changes)
      .match({ id, ...postingRows(table, storeId) }),
    storeId,
  )
}

/** Takes a row for this page; false when another one was faster. */
export async function claimPosting(table: PostingTable, id: string, storeId: string): Promise<boolean> {
  const { data, error } = await changeRow(table, id, storeId, {
    accounting_status: 'processing',
    updated_at: minutesAgo(0),
  })
    .or(`accounting_status.in.(pending,failed),${abandoned()}`)
    .select('id')
  if (!error) return data.length > 0
  if (table === 'online_orders') throw new PostgrestError(error)
  console.error('Error marking accounting processing:', error)
  return false
}

export async function markPostingComplete(table: PostingTable, id: string, storeId: string): Promise<void> {
  const response = await changeRow(table, id, storeId, {
    accounting_status: 'complete',
    accounting_completed_at: minutesAgo(0),
    last_accounting_error: null,
  })
  unwrap(response, 'Error marking accounting complete:')
}

/** Counts a failure; the tenth one takes the row out of the queue until someone resets it. */
export async function markPostingFailed(
  table: PostingTable,
  id: string,
  storeId: string,
  message: string,
  retryCount: number,
): Promise<void> {
  const failures = retryCount + 1
  unwrap(
    await changeRow(table, id, storeId, {
      accounting_status: failures >= FAILURES_ALLOWED ? 'failed' : 'pending',
      accounting_retry_count: failures,
      last_accounting_error: message,
      last_retry_at: minutesAgo(0),
    }),
  )
}
