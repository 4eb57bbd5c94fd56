/*
 * Reads and changes the data behind the customer list and the statement. The reads are offered as
 * query options whose keys begin with the store id, which keeps the cached rows of different
 * stores apart. Their data is stale at once, so a newly mounted component fetches again while it
 * shows what is cached.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import { getCustomerAggregateStatistics } from '@/services/customers/customer-statistics'
import { listDeletedRows } from '@/services/soft-deletion'

/** How many ids fit into the URL of one request. */
const BATCH = 100
const STATEMENT_LINES = 100

export const customerStatisticsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'statistics'],
    queryFn: () => getCustomerAggregateStatistics(storeId),
    staleTime: 0,
  })

/**
 * Gives deleted rows the shape of the ordinary list, so the same table can show them. Spending is
 * set to zero and the segment left undefined instead of being worked out.
 */
async function getDeletedCustomers(storeId: string): Promise<CustomerWithRfm[]> {
  const rows = await listDeletedRows('customers', storeId)
  return rows.map((row) => ({
    ...row,
    total_purchases: row.total_purchases ?? 0,
    transaction_count: 0,
    total_spent: 0,
    rfm_segment: undefined,
    days_since_last_purchase: undefined,
  }))
}

export const deletedCustomersQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'deleted'],
    queryFn: () => getDeletedCustomers(storeId),
    staleTime: 0,
  })

/**
 * Updates one batch after another: 250 ids make requests for 100, 100 and 50, and an empty list
 * makes none.
 */
export async function deactivateCustomers(storeId: string, ids: string[]): Promise<void> {
  await setStoreContext(storeId)
  for (let from = 0; from < ids.length; from += BATCH) {
    const update = backendClient.from('customers').update({ status: 'inactive' }).eq('store_id', storeId)
    unwrap(await filterProduction(update).in('id', ids.slice(from, from + BATCH)))
  }
}

/** The latest of the purchases that count towards a customer's figures, the newest first. */
async function getRecentPurchases(storeId: string, customerId: string) {
  await setStoreContext(storeId)
  const theirs = { store_id: storeId, customer_id: customerId }
  // The two or filters must both hold. A null order_status is named because in SQL a comparison
  // with null is not true, so neq alone would drop those orders.
  const [sales, orders] = await Promise.all([
    backendClient
      .from('sales')
      .select('id, created_at, total')
      .match(theirs)
      .order('created_at', { ascending: false })
      .limit(STATEMENT_LINES),
    filterProduction(backendClient.from('online_orders').select('id, created_at, total_amount, order_number'))
      .match(theirs)
      .or('payment_status.eq.paid,and(payment_status.eq.partially_refunded,paid_at.not.is.null)')
      .or('order_status.is.null,order_status.neq.cancelled')
      .order('created_at', { ascending: false })
      .limit(STATEMENT_LINES),
  ])
  // The newest 100 of each source are enough, since no older row could be among the newest 100 of
  // both. With 80 sales and 100 orders, 180 rows are sorted and 100 kept.
  return [
    ...unwrap(sales).map((sale) => ({ ...sale, description: 'In-store sale' })),
    ...unwrap(orders).map(({ id, created_at, total_amount, order_number }) => ({
      id,
      created_at,
      total: total_amount,
      description: `Online order ${order_number}`,
    })),
  ]
    .sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
    .slice(0, STATEMENT_LINES)
}

export const recentPurchasesQuery = (storeId: string, customerId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'purchases', customerId],
    queryFn: () => getRecentPurchases(storeId, customerId),
    staleTime: 0,
  })
