/*
 * Runs the queries that the selected history view needs and leaves the others disabled. All hooks
 * are called on every render, and the view only switches their enabled flags. The filter is part
 * of the keys, so a change of filter starts new reads while the previous data stays as a
 * placeholder.
 */
import { keepPreviousData } from '@tanstack/react-query'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { type HistoryFilter, type HistoryView, toSalesFilter } from './history-filter'
import {
  computeUserStats,
  countSales,
  getMarketingSummary,
  getSalesPage,
  getSellers,
} from './sales-history-service'

/** Refetched on mount, since the tills go on selling; the cached data stays until then. */
const LIVE = { staleTime: 0, placeholderData: keepPreviousData }

/** The selected view's data for the sales that match the filter. */
export function useSalesHistory(filter: HistoryFilter, view: HistoryView, page: number) {
  const isList = view !== 'analytics'
  // Drops the marketing type from the keys outside the marketing view, where it would only split
  // the cache. With the same filter and page, 'all' and 'by-user' therefore share their entries.
  const pageFilter = { ...filter, marketingType: view === 'marketing' ? filter.marketingType : null }
  const currentFilter = () => toSalesFilter(filter, view)
  const sales = useStoreQuery(
    ['sales-history', 'page', pageFilter, page],
    (storeId) => getSalesPage(storeId, currentFilter(), page),
    { ...LIVE, enabled: isList },
  )
  const count = useStoreQuery(
    ['sales-history', 'count', pageFilter],
    (storeId) => countSales(storeId, currentFilter()),
    { ...LIVE, enabled: isList },
  )
  const people = useStoreQuery(
    ['sales-history', 'people', pageFilter],
    (storeId) => computeUserStats(storeId, currentFilter()),
    { ...LIVE, enabled: view === 'analytics' },
  )
  const marketing = useStoreQuery(
    ['sales-history', 'marketing', pageFilter],
    (storeId) => getMarketingSummary(storeId, currentFilter()),
    { ...LIVE, enabled: view === 'marketing' },
  )
  // Depends on neither the filter nor the page, so its key has neither, and it doesn't use LIVE.
  const sellers = useStoreQuery(['sales-history', 'sellers'], getSellers, { enabled: view === 'by-user' })
  // Must name the queries that are enabled for each view. An error left in a query of another view
  // then doesn't count as a failure of this one.
  const reads = {
    all: [sales, count],
    'by-user': [sales, count, sellers],
    analytics: [people],
    marketing: [sales, count, marketing],
  }
  return { sales, count, people, marketing, sellers, failed: reads[view].filter((read) => read.isError) }
}
