/*
 * Shows the posting queue of one store and sends failed postings round again. Lists and counts
 * merge three sources: sales, online orders, and the other records that the backend reports as
 * unposted. A retry sets sales and orders back to pending for a later posting run, whereas the
 * other records go to a backend function at once. Each exported function sets the store context
 * and waits for it before it queries.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import { type PostingTable, postingRows, queuedRows } from '@/services/accounting/posting-rows'

export type AccountingStatus = Row<'sales'>['accounting_status']

/**
 * The shape of a sale, to which orders and other records are brought. Status and payment method
 * may be null here.
 */
export type PostingQueueItem = Pick<
  Row<'sales'>,
  | 'id'
  | 'created_at'
  | 'total'
  | 'accounting_retry_count'
  | 'last_accounting_error'
  | 'accounting_completed_at'
> & { accounting_status: AccountingStatus | null; payment_method: string | null }

/**
 * The failed count includes the unposted records, which have no status column of their own here;
 * complete24h looks back one day from now.
 */
export interface PostingQueueCounts {
  failed: number
  pending: number
  processing: number
  complete24h: number
}

const TABLES: PostingTable[] = ['sales', 'online_orders']

async function newestRows<Table extends PostingTable>(
  table: Table,
  storeId: string,
  status: AccountingStatus | undefined,
  limit: number,
) {
  // Without a status the rows of all statuses come back, though queuedRows still leaves out online
  // orders that are not up for posting.
  const rows = backendClient
    .from(table)
    .select('*')
    .match({ ...postingRows(table, storeId), ...(status ? { accounting_status: status } : {}) })
    .or(queuedRows(table))
  return unwrap(await rows.order('created_at', { ascending: false }).limit(limit))
}

/** What else the books lack. It is posted when it is saved, so only failures are listed. */
async function unpostedItems(storeId: string): Promise<PostingQueueItem[]> {
  const unpostedRecords = unwrap(await backendClient.rpc('list_unposted', { p_store_id: storeId }))
  // The kind of record takes the place of the payment method.
  return unpostedRecords.map(({ id, created_at, amount, kind, error }) => ({
    id,
    created_at,
    total: amount,
    payment_method: kind,
    accounting_status: 'failed',
    accounting_retry_count: 0,
    last_accounting_error: error,
    accounting_completed_at: null,
  }))
}

/** What waits, failed or was posted lately, the newest first. */
export async function getPostingQueueItems(
  storeId: string,
  status?: AccountingStatus,
  limit = 100,
): Promise<PostingQueueItem[]> {
  await setStoreContext(storeId)
  // Each table gives up to half, rounded up: a limit of 5 asks for 3 sales and 3 orders, and the
  // cut after sorting brings them back to 5.
  const share = Math.max(1, Math.ceil(limit / 2))
  // Unposted records count as failed, so they are fetched only when no status or that one is asked
  // for.
  const [sales, orders, otherRecords] = await Promise.all([
    newestRows('sales', storeId, status, share),
    newestRows('online_orders', storeId, status, share),
    status && status !== 'failed' ? [] : unpostedItems(storeId),
  ])
  const items: PostingQueueItem[] = [
    ...sales,
    ...orders.map((order) => ({ ...order, total: order.total_amount ?? 0 })),
    ...otherRecords,
  ]
  // The timestamps are compared as text, which gives their order in time as long as they share one
  // format.
  return items.sort((a, b) => b.created_at.localeCompare(a.created_at)).slice(0, limit)
}

async function countRows(table: PostingTable, storeId: string, status: AccountingStatus, since?: string) {
  // A head request brings no rows, just their number.
  const rows = backendClient
    .from(table)
    .select('*', { count: 'exact', head: true })
    .match({ ...postingRows(table, storeId), accounting_status: status })
    .or(queuedRows(table))
  const response = await (since ? rows.gte('accounting_completed_at', since) : rows)
  unwrap(response)
  return response.count ?? 0
}

export async function getPostingQueueCounts(storeId: string): Promise<PostingQueueCounts> {
  await setStoreContext(storeId)
  const yesterday = new Date(serverNow() - DAY_MS).toISOString()
  // Adds up both tables: 3 failed sales and 2 failed orders make 5.
  const sum = async (status: AccountingStatus, since?: string) => {
    const counts = await Promise.all(TABLES.map((table) => countRows(table, storeId, status, since)))
    return counts.reduce((total, count) => total + count, 0)
  }
  const [unposted, failed, pending, processing, complete24h] = await Promise.all([
    unpostedItems(storeId),
    sum('failed'),
    sum('pending'),
    sum('processing'),
    sum('complete', yesterday),
  ])
  return { failed: failed + unposted.length, pending, processing, complete24h }
}

/** Puts the rows back into the queue as if they had never been tried; returns how many there were. */
async function resetRows(table: PostingTable, storeId: string, filters: Record<string, string>) {
  // The ids of the changed rows are selected so that they can be counted. An error is returned,
  // not thrown, which lets the callers go on to the next source. The time of the last retry may
  // stay, since a row with a retry count of 0 is due whatever it says.
  const { data, error } = await backendClient
    .from(table)
    .update({ accounting_status: 'pending', accounting_retry_count: 0, last_accounting_error: null })
    .match({ ...postingRows(table, storeId), ...filters })
    .or(queuedRows(table))
    .select('id')
  return { count: data?.length ?? 0, error: error ? normalizeBackendError(error).message : undefined }
}

/**
 * A null id stands for whatever is unposted in the store.
 */
async function postUnposted(storeId: string, id: string | null) {
  const { data, error } = await backendClient.rpc('post_unposted', {
    p_store_id: storeId,
    p_id: id,
  })
  return { count: data ?? 0, error: error ? normalizeBackendError(error).message : undefined }
}

export async function retryPostingQueueItem(
  id: string,
  storeId: string,
): Promise<{ success: boolean; error?: string }> {
  await setStoreContext(storeId)
  // The id does not tell which source it belongs to, so they are tried in turn until one reports a
  // row.
  const sale = await resetRows('sales', storeId, { id })
  if (sale.count) return { success: true }
  const order = await resetRows('online_orders', storeId, { id })
  if (order.count) return { success: true }
  const otherResult = await postUnposted(storeId, id)
  if (otherResult.count) return { success: true }
  // When several sources failed, the error of the last one tried comes first.
  return {
    success: false,
    error: otherResult.error || order.error || sale.error || 'Not found in sales or online orders',
  }
}

export async function retryAllFailedPostings(
  storeId: string,
): Promise<{ success: boolean; count: number; error?: string }> {
  await setStoreContext(storeId)
  const failedStatus = { accounting_status: 'failed' }
  const attempts = await Promise.all([
    ...TABLES.map((table) => resetRows(table, storeId, failedStatus)),
    postUnposted(storeId, null),
  ])
  const count = attempts.reduce((sum, one) => sum + one.count, 0)
  const error = attempts.find((one) => one.error !== undefined)?.error
  // A partial success is a success: 4 rows reset in one table outweigh an error in the other,
  // which is then not reported. Nothing to retry and no error gives success with a count of 0.
  return error === undefined || count
    ? { success: true, count }
    : { success: false, count: 0, error: error || 'Bulk retry failed' }
}
