import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { DAY_MS } from '@/foundation/locale/durations'
import { type PostingTable, postingRows, queuedRows } from '@/services/accounting/posting-rows'

export type AccountingStatus = Row<'sales'>['accounting_status']

export type PostingQueueItem =
  Row<'sales'> | (Row<'online_orders'> & { total: number; source: 'online_orders' })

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
  const rows = backendClient
    .from(table)
    .select('*')
    .match({ ...postingRows(table, storeId), ...(status ? { accounting_status: status } : {}) })
    .or(queuedRows(table))
  return unwrap(await rows.order('created_at', { ascending: false }).limit(limit))
}

/** What waits, failed or was posted lately, the newest first. */
export async function getPostingQueueItems(
  storeId: string,
  status?: AccountingStatus,
  limit = 100,
): Promise<PostingQueueItem[]> {
  await setStoreContext(storeId)
  const share = Math.max(1, Math.ceil(limit / 2))
  const [sales, orders] = await Promise.all([
    newestRows('sales', storeId, status, share),
    newestRows('online_orders', storeId, status, share),
  ])
  const items: PostingQueueItem[] = [
    ...sales,
    ...orders.map((order) => ({
      ...order,
      total: order.total_amount ?? 0,
      source: 'online_orders' as const,
    })),
  ]
  return items.sort((a, b) => b.created_at.localeCompare(a.created_at)).slice(0, limit)
}

async function countRows(table: PostingTable, storeId: string, status: AccountingStatus, since?: string) {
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
  const yesterday = new Date(Date.now() - DAY_MS).toISOString()
  const sum = async (status: AccountingStatus, since?: string) => {
    const counts = await Promise.all(TABLES.map((table) => countRows(table, storeId, status, since)))
    return counts.reduce((total, count) => total + count, 0)
  }
  const [failed, pending, processing, complete24h] = await Promise.all([
    sum('failed'),
    sum('pending'),
    sum('processing'),
    sum('complete', yesterday),
  ])
  return { failed, pending, processing, complete24h }
}

/** Puts the rows back into the queue as if they had never been tried; returns how many there were. */
async function resetRows(table: PostingTable, storeId: string, which: Record<string, string>) {
  const { data, error } = await backendClient
    .from(table)
    .update({ accounting_status: 'pending', accounting_retry_count: 0, last_accounting_error: null })
    .match({ ...postingRows(table, storeId), ...which })
    .or(queuedRows(table))
    .select('id')
  return { count: data?.length ?? 0, error: error ? normalizeBackendError(error).message : undefined }
}

export async function retryPostingQueueItem(
  id: string,
  storeId: string,
): Promise<{ success: boolean; error?: string }> {
  await setStoreContext(storeId)
  const sale = await resetRows('sales', storeId, { id })
  if (sale.count) return { success: true }
  const order = await resetRows('online_orders', storeId, { id })
  if (order.count) return { success: true }
  return { success: false, error: order.error || sale.error || 'Not found in sales or online orders' }
}

export async function retryAllFailedPostings(
  storeId: string,
): Promise<{ success: boolean; count: number; error?: string }> {
  await setStoreContext(storeId)
  const failed = { accounting_status: 'failed' }
  const [sales, orders] = await Promise.all(TABLES.map((table) => resetRows(table, storeId, failed)))
  if (sales?.error !== undefined && orders?.error !== undefined) {
    return { success: false, count: 0, error: sales.error || orders.error || 'Bulk retry failed' }
  }
  return { success: true, count: (sales?.count ?? 0) + (orders?.count ?? 0) }
}
