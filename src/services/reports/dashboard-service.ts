/*
 * Fetches the dashboard's figures through four backend functions and wraps each fetch as query
 * options for the cache. Sales and products follow the whole selection, wholesale follows the
 * range but not the channel, and the catalog depends on the store alone. A range name becomes
 * store days and then a start and an end while the fetch runs. The store context is awaited before
 * each backend call.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getDaysRange, getStoreDay, type ReportChannel } from './report-periods'
import { scopeArguments } from './reports-service'
import { TODAYS_FIGURES } from './todays-figures'

export type DashboardRange = 'today' | '7d' | '30d' | '3m'

export interface DashboardSelection {
  range: DashboardRange
  channel: ReportChannel
  timeZone: string
}

export type DashboardSales = Awaited<ReturnType<typeof getDashboardSales>>
export type DashboardProducts = Awaited<ReturnType<typeof getDashboardProducts>>
export type DashboardWholesale = Awaited<ReturnType<typeof getDashboardWholesale>>
export type DashboardCatalog = Awaited<ReturnType<typeof getDashboardCatalog>>

/** The most rows that one of the two lists shows. No figure is cut by it. */
const LIST_LIMIT = 1000

/**
 * Today is itself one of the days, hence 6 and 29: on 30 June, '7d' starts on the 24th and '30d'
 * on the 1st. '3m' goes back by calendar months, so its number of days varies.
 */
const FIRST_DAYS = { today: {}, '7d': { daysAgo: 6 }, '30d': { daysAgo: 29 }, '3m': { monthsAgo: 3 } }

/** Whole days of the store, up to today. */
export const getDashboardDays = (range: DashboardRange, timeZone: string) => ({
  fromDate: getStoreDay(timeZone, FIRST_DAYS[range]),
  toDate: getStoreDay(timeZone),
})

const getDashboardRangeWindow = (range: DashboardRange, timeZone: string) => {
  const { fromDate, toDate } = getDashboardDays(range, timeZone)
  return getDaysRange(fromDate, toDate, timeZone)
}

const selectionArguments = (storeId: string, { range, channel, timeZone }: DashboardSelection) =>
  scopeArguments(storeId, { ...getDashboardRangeWindow(range, timeZone), channel })

export async function getDashboardSales(storeId: string, selection: DashboardSelection) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('dashboard_sales', selectionArguments(storeId, selection)))
}

export async function getDashboardProducts(storeId: string, selection: DashboardSelection) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('dashboard_products', {
      ...selectionArguments(storeId, selection),
      p_limit: LIST_LIMIT,
    }),
  )
}

export async function getDashboardCatalog(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('dashboard_catalog', { p_store_id: storeId, p_limit: LIST_LIMIT }))
}

async function getDashboardWholesale(storeId: string, range: DashboardRange, timeZone: string) {
  await setStoreContext(storeId)
  const { start, end } = getDashboardRangeWindow(range, timeZone)
  return unwrap(
    await backendClient.rpc('dashboard_wholesale', { p_store_id: storeId, p_from: start, p_to: end }),
  )
}

/**
 * The key holds the range's name and not its dates. The window is worked out inside the fetch, so
 * a refetch after midnight covers the new day under the same key.
 */
export const dashboardSalesQuery = (storeId: string, selection: DashboardSelection) =>
  queryOptions({
    queryKey: [storeId, 'dashboard', 'sales', selection],
    queryFn: () => getDashboardSales(storeId, selection),
    ...TODAYS_FIGURES,
  })

export const dashboardProductsQuery = (storeId: string, selection: DashboardSelection) =>
  queryOptions({
    queryKey: [storeId, 'dashboard', 'products', selection],
    queryFn: () => getDashboardProducts(storeId, selection),
    ...TODAYS_FIGURES,
  })

export const dashboardCatalogQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'dashboard', 'catalog'],
    queryFn: () => getDashboardCatalog(storeId),
    ...TODAYS_FIGURES,
  })

/**
 * The channel is left out of the key because the figures don't depend on it; switching channels
 * reuses what is cached. The time zone is in it, since it decides where the days begin and end.
 */
export const dashboardWholesaleQuery = (storeId: string, range: DashboardRange, timeZone: string) =>
  queryOptions({
    queryKey: [storeId, 'dashboard', 'wholesale', range, timeZone],
    queryFn: () => getDashboardWholesale(storeId, range, timeZone),
    ...TODAYS_FIGURES,
  })
