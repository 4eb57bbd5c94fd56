import type { ReportChannel } from '@/services/reports/report-periods'
import type { ComprehensiveReport } from '@/services/reports/reports-service'
import { periodEnds, type ReportContext } from '@/shared/reports/report-files'
import { PRODUCT_FIGURES } from '../figure-texts'

export type DailyReportType = 'general' | 'comprehensive'

/** What the CSV and the PDF are written from. */
export interface DailyReport extends ReportContext {
  type: DailyReportType
  channel: ReportChannel
  report: ComprehensiveReport
}

/** How many products and customers are listed. */
export const TOP_COUNT = 5

export const titleOf = ({ type }: DailyReport) =>
  type === 'general' ? 'Daily General Report' : 'Daily Comprehensive Report'

/** The period that was loaded, whatever the controls have been set to since. */
export const periodOf = ({ report: { dateRange }, timeZone }: DailyReport) =>
  periodEnds(dateRange, timeZone).join(' to ')

/** No counters of use are kept for automation rules. */
export const UNCOUNTED_OFFERS = {
  totalActive: 0,
  transactionCount: 0,
  totalDiscount: 0,
  totalRevenue: 0,
  discountPercentage: 0,
  topPerformer: 'None',
}

export const PRODUCTS_HEADING = `TOP SELLING PRODUCTS (${PRODUCT_FIGURES.toUpperCase()})`

export const MARKETING_HEADING = 'MARKETING PERFORMANCE SUMMARY (ALL TIME)'
