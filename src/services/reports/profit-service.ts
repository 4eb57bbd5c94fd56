/*
 * Loads a store's profit report for a span of days and a channel. The store context is set first,
 * then four database functions run side by side, and their answers are joined into one object that
 * the exported query caches. The row types are read off that object, so a change in what the
 * loader returns reaches them too.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { ReportChannel } from './report-periods'

/** The store's days as YYYY-MM-DD, both inclusive. An empty one leaves that side open. */
export interface ProfitDateRange {
  startDate: string
  endDate: string
}

export interface ProfitScope extends ProfitDateRange {
  channel: ReportChannel
}

export type ProfitAnalysis = Awaited<ReturnType<typeof loadProfitAnalysis>>
export type ProductProfitRow = ProfitAnalysis['complete'][number]
export type ReturnAnalysis = ProfitAnalysis['returns']
export type StoreProfitSummary = NonNullable<ProfitAnalysis['bottomLine']>

const LOW_MARGIN_PERCENT = 20

/**
 * An open side goes to the database as null. It takes `||` rather than `??`, because an empty
 * string is not nullish and would be sent as a date.
 */
const rangeArguments = (storeId: string, { startDate, endDate }: ProfitDateRange) => ({
  p_store_id: storeId,
  p_from: startDate || null,
  p_to: endDate || null,
})

async function getProductProfitAnalysis(storeId: string, scope: ProfitScope) {
  return unwrap(
    await backendClient.rpc('report_product_profit', {
      ...rangeArguments(storeId, scope),
      p_channel: scope.channel,
      p_limit: 25,
      p_low_margin: LOW_MARGIN_PERCENT,
    }),
    'Error getting profit analysis:',
  )
}

async function getMonthlyProfitTrends(storeId: string, channel: ReportChannel) {
  return unwrap(
    await backendClient.rpc('report_monthly_profit', { p_store_id: storeId, p_channel: channel }),
    'Error getting monthly profit trends:',
  )
}

async function getReturnAnalysisMetrics(storeId: string, range: ProfitDateRange) {
  return unwrap(
    await backendClient.rpc('report_returns', rangeArguments(storeId, range)),
    'Error getting return analysis metrics:',
  )
}

async function getStoreProfitSummary(storeId: string, range: ProfitDateRange) {
  return unwrap(
    await backendClient.rpc('store_profit_summary', rangeArguments(storeId, range)),
    'Error getting store profit summary:',
  )
}

/** Returns and the bottom line cover both channels; the monthly trend is always the last twelve months. */
export async function loadProfitAnalysis(storeId: string, scope: ProfitScope) {
  // Awaited on its own, so that none of the four calls is sent ahead of the store context.
  await setStoreContext(storeId)
  const [{ totals, best, lowMargin }, monthly, returns, bottomLine] = await Promise.all([
    getProductProfitAnalysis(storeId, scope),
    getMonthlyProfitTrends(storeId, scope.channel),
    getReturnAnalysisMetrics(storeId, scope),
    getStoreProfitSummary(storeId, scope),
  ])
  // `topPerforming` is cut from the same list as `complete`: its first ten rows, or all of them
  // when there are fewer.
  return {
    range: { startDate: scope.startDate, endDate: scope.endDate },
    summary: totals,
    topPerforming: best.slice(0, 10),
    complete: best,
    lowMargin,
    monthly,
    returns,
    bottomLine,
  }
}

/**
 * The scope is part of the key, so each combination of dates and channel has its own cache entry.
 * With a stale time of 0, a cached report is loaded again on the next mount.
 */
export const profitAnalysisQuery = (storeId: string, scope: ProfitScope) =>
  queryOptions({
    queryKey: [storeId, 'reports', 'profit', scope],
    queryFn: () => loadProfitAnalysis(storeId, scope),
    staleTime: 0,
  })
