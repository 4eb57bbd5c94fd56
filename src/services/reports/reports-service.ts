/*
 * Builds a store's comprehensive report from seven database functions. The period is turned into
 * two instants once, and these with the channel form the scope that the sections share, apart from
 * the stock, which has none. Some sections pass the database's rows on as they are; sales and
 * marketing also derive averages and percentages here. The exported types are read off the
 * finished report, so they follow whatever the section functions return.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import {
  getReportPeriodRange,
  type ReportChannel,
  type ReportDateRange,
  type ReportPeriodInput,
} from './report-periods'

/** What a section of the report covers. */
export interface ReportScope extends ReportDateRange {
  channel: ReportChannel
}

export interface ReportInput extends ReportPeriodInput {
  channel?: ReportChannel
}

export type ComprehensiveReport = Awaited<ReturnType<typeof generateComprehensiveReport>>
export type SalesOverview = ComprehensiveReport['salesOverview']
export type TopProductRow = ComprehensiveReport['topProducts'][number]
export type TopCustomerRow = ComprehensiveReport['topCustomers'][number]
export type MarketingPerformance = ComprehensiveReport['marketingPerformance']
export type InventorySnapshot = ComprehensiveReport['inventorySnapshot']
export type PaymentMethodRow = ComprehensiveReport['paymentMethods'][number]
export type DailyTrendRow = ComprehensiveReport['dailyTrends'][number]

/**
 * A whole of zero or less gives 0, so an empty period shows 0 instead of NaN or Infinity.
 */
const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : 0)

/**
 * Not rounded and not limited to 0 to 100: a fall from 40 to 30 is percentOf(-10, 40) = -25.
 */
export const percentOf = (part: number, whole: number) => ratio(part, whole) * 100

export const scopeArguments = (storeId: string, { start, end, channel }: ReportScope) => ({
  p_store_id: storeId,
  p_from: start,
  p_to: end,
  p_channel: channel,
})

/**
 * Revenue of this period and the one before come from the same call. With 80 after 40 the growth
 * is 40 / 40 = 100 percent; with nothing before, it is 0. The average divides by the transactions
 * of both channels, 80 / 3 in that case if there were three.
 */
async function getSalesOverview(storeId: string, scope: ReportScope) {
  const { revenue, previousRevenue, units, pos, online } = unwrap(
    await backendClient.rpc('report_sales_totals', scopeArguments(storeId, scope)),
    'Error fetching sales overview:',
  )
  const totalTransactions = pos.transactions + online.transactions
  return {
    totalRevenue: revenue,
    totalTransactions,
    averageOrderValue: ratio(revenue, totalTransactions),
    totalItems: units,
    previousPeriodRevenue: previousRevenue,
    revenueGrowth: percentOf(revenue - previousRevenue, previousRevenue),
    channelBreakdown: { pos, online },
  }
}

async function getTopProducts(storeId: string, scope: ReportScope, limit = 10) {
  return unwrap(
    await backendClient.rpc('report_top_products', { ...scopeArguments(storeId, scope), p_limit: limit }),
    'Error fetching top products:',
  )
}

async function getTopCustomers(storeId: string, scope: ReportScope, limit = 10) {
  return unwrap(
    await backendClient.rpc('report_top_customers', { ...scopeArguments(storeId, scope), p_limit: limit }),
    'Error fetching top customers:',
  )
}

/** All-time counters, except `overall.totalTransactions`: label them so, and never divide one by the other. */
async function getMarketingPerformance(storeId: string, scope: ReportScope) {
  const { transactions, promotions, campaigns, giftCards } = unwrap(
    await backendClient.rpc('report_marketing_totals', scopeArguments(storeId, scope)),
    'Error fetching marketing performance:',
  )
  // Rounded after adding, as sums of decimal amounts can carry floating-point remainders. The
  // three shares below are taken of this sum: 30, 20 and 10 make 60, so promotions have 50
  // percent.
  const discount = roundToCents(promotions.totalDiscount + campaigns.totalDiscount + giftCards.totalRedeemed)
  const marketingTransactions =
    promotions.transactionCount + campaigns.transactionCount + giftCards.usageInTransactions
  // For a gift card, the amount redeemed stands as its discount. Its redemption rate is measured
  // against the value issued, so 10 of 40 is 25 percent.
  return {
    promotions: { ...promotions, discountPercentage: percentOf(promotions.totalDiscount, discount) },
    campaigns: { ...campaigns, discountPercentage: percentOf(campaigns.totalDiscount, discount) },
    giftCards: {
      ...giftCards,
      totalDiscount: giftCards.totalRedeemed,
      redemptionRate: percentOf(giftCards.totalRedeemed, giftCards.totalValue),
      discountPercentage: percentOf(giftCards.totalRedeemed, discount),
    },
    overall: {
      marketingTransactions,
      totalTransactions: transactions,
      totalMarketingDiscount: discount,
      avgDiscountPerTransaction: ratio(discount, marketingTransactions),
    },
  }
}

/**
 * Takes neither dates nor channel, so the same stock figures appear whatever period is chosen.
 */
async function getInventorySnapshot(storeId: string) {
  return unwrap(
    await backendClient.rpc('report_inventory_snapshot', { p_store_id: storeId }),
    'Error fetching inventory snapshot:',
  )
}

async function getPaymentMethodAnalysis(storeId: string, scope: ReportScope) {
  return unwrap(
    await backendClient.rpc('report_payment_methods', scopeArguments(storeId, scope)),
    'Error fetching payment method analysis:',
  )
}

async function getDailyTrends(storeId: string, scope: ReportScope) {
  return unwrap(
    await backendClient.rpc('report_daily_trends', scopeArguments(storeId, scope)),
    'Error fetching daily trends:',
  )
}

/**
 * Every section is a request of its own, so that the till's requests get their turn in between. If one fails,
 * the report fails: a section of zeros would pass for figures.
 */
export async function generateComprehensiveReport(storeId: string, input: ReportInput) {
  await setStoreContext(storeId)
  // Worked out once for all sections. If each did it alone, the end of a rolling window, which is
  // the current time, would differ between them.
  const dateRange = getReportPeriodRange(input)
  // Without a channel the report covers both.
  const scope = { ...dateRange, channel: input.channel ?? 'both' }
  const [
    salesOverview,
    topProducts,
    topCustomers,
    marketingPerformance,
    inventorySnapshot,
    paymentMethods,
    dailyTrends,
  ] = await Promise.all([
    getSalesOverview(storeId, scope),
    getTopProducts(storeId, scope),
    getTopCustomers(storeId, scope),
    getMarketingPerformance(storeId, scope),
    getInventorySnapshot(storeId),
    getPaymentMethodAnalysis(storeId, scope),
    getDailyTrends(storeId, scope),
  ])
  return {
    dateRange,
    salesOverview,
    topProducts,
    topCustomers,
    marketingPerformance,
    inventorySnapshot,
    paymentMethods,
    dailyTrends,
  }
}

/**
 * The key holds the chosen input and not the resolved instants. Those move with the clock, so a
 * key made of them would change all the time and never find its cached report.
 */
export const comprehensiveReportQuery = (storeId: string, input: ReportInput) =>
  queryOptions({
    queryKey: [storeId, 'reports', 'comprehensive', input],
    queryFn: () => generateComprehensiveReport(storeId, input),
    staleTime: 0,
  })
