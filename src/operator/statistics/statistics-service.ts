/*
 * Fetches the operator's platform figures and wraps them in queries for the dashboard and the
 * statistics rows. Days and months begin at midnight on the operator's own clock and are sent as
 * UTC instants, so the backend needs no time zone. The query keys include the store or the scope
 * wherever the result depends on it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'
import { localMidnight } from './local-midnight'

export type SalesScope = 'marketplace' | 'external' | 'all' | 'wholesale'

export interface DailyOrderPoint {
  /** "YYYY-MM-DD" on the operator's own clock. */
  date: string
  orders: number
}

/**
 * The current instant comes from the server clock, but the month is cut in the browser's time
 * zone. In May at UTC+2 this gives 30 April, 22:00 UTC.
 */
function startOfMonth(): string {
  const now = new Date(serverNow())
  return new Date(now.getFullYear(), now.getMonth(), 1).toISOString()
}

/**
 * “all” and a missing store both become undefined, which JSON leaves out, so the backend function
 * gets no store at all.
 */
const monthAndStore = (storeId?: string) => ({
  p_month: startOfMonth(),
  p_store_id: storeId && storeId !== 'all' ? storeId : undefined,
})

export const getPlatformOverview = async () => unwrap(await backendClient.rpc('operator_overview').single())

export const getPlatformStoreStats = async () =>
  unwrap(await backendClient.rpc('operator_store_stats', { p_month: startOfMonth() }).single())

export const getPlatformOrderStats = async (storeId?: string) =>
  unwrap(await backendClient.rpc('operator_order_stats', monthAndStore(storeId)).single())

export const getPlatformCustomerStats = async (storeId?: string) =>
  unwrap(await backendClient.rpc('operator_customer_stats', monthAndStore(storeId)).single())

export const getPlatformProductStats = async (storeId?: string) =>
  unwrap(await backendClient.rpc('operator_product_stats', monthAndStore(storeId)).single())

/** What was paid in the last local days, today included, by currency. */
export const getPaidSales = async (days: number) =>
  unwrap(
    await backendClient.rpc('operator_paid_sales', {
      p_since: localMidnight(days - 1).toISOString(),
      p_until: localMidnight(-1).toISOString(),
    }),
  )

/** One point for each local day up to today, oldest first. */
export async function getOrdersByDay(days = 14): Promise<DailyOrderPoint[]> {
  // One midnight more than there are days, because each day is the span between two neighbours.
  // For 14 days that is 15 instants, from 13 days ago to tomorrow, and the last one closes today.
  // Sending real midnights also keeps days of 23 or 25 hours right when the clocks change.
  const midnights = Array.from({ length: days + 1 }, (_, day) => localMidnight(days - 1 - day))
  const sums = unwrap(
    await backendClient.rpc('operator_orders_by_day', {
      p_midnights: midnights.map((at) => at.toISOString()),
    }),
  )
  return midnights.slice(0, -1).map((midnight, day) => {
    // Rows are matched by their day index, not by position, and a day without a row counts as zero
    // orders.
    const sum = sums.find((row) => row.day === day)
    // The local calendar date is rebuilt as a UTC date before formatting. Local midnight on 1 May
    // at UTC+2 is still 30 April in UTC, so formatting it directly would name the wrong day.
    const date = new Date(Date.UTC(midnight.getFullYear(), midnight.getMonth(), midnight.getDate()))
    return { date: date.toISOString().slice(0, 10), orders: sum?.orders ?? 0 }
  })
}

export const getTopStoresBySales = async (limit: number, scope: SalesScope) =>
  unwrap(await backendClient.rpc('operator_top_stores', { p_limit: limit, p_scope: scope }))

const listRecentMarketplaceOrders = async (limit: number) =>
  unwrap(await backendClient.rpc('operator_recent_orders', { p_limit: limit }))

export const dashboardQuery = queryOptions({
  queryKey: ['operator', 'stats', 'dashboard'],
  queryFn: async () => {
    // The four reads run side by side, and if one fails the whole dashboard query fails. The chart
    // and the paid sales both use 14 days so that they cover the same span.
    const [overview, days, paid, recentOrders] = await Promise.all([
      getPlatformOverview(),
      getOrdersByDay(14),
      getPaidSales(14),
      listRecentMarketplaceOrders(5),
    ])
    return { overview, days, paid, recentOrders }
  },
})

export const topStoresQuery = (scope: SalesScope) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'top-stores', scope],
    queryFn: () => getTopStoresBySales(5, scope),
  })

export const storeStatsQuery = queryOptions({
  queryKey: ['operator', 'stats', 'stores'],
  queryFn: getPlatformStoreStats,
})

/**
 * The store is part of the key, so switching stores does not show another store's cached figures;
 * “all” is cached as an entry of its own.
 */
export const orderStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'orders', storeId],
    queryFn: () => getPlatformOrderStats(storeId),
  })

export const customerStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'customers', storeId],
    queryFn: () => getPlatformCustomerStats(storeId),
  })

export const productStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'products', storeId],
    queryFn: () => getPlatformProductStats(storeId),
  })
