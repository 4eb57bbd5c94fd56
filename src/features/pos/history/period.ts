import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getReportPeriodRange, getStoreDay } from '@/services/reports/report-periods'

export const PERIODS = [
  { value: 'today', label: 'Today' },
  { value: '7days', label: 'Last 7 days' },
  { value: '30days', label: 'Last 30 days' },
  { value: '90days', label: 'Last 3 months' },
  { value: 'custom', label: 'Custom Date Range' },
] as const

export interface PeriodChoice {
  period: (typeof PERIODS)[number]['value']
  /** "yyyy-mm-dd" or empty, both for "custom" alone. */
  customStart: string
  customEnd: string
}

const DAYS = { '7days': 7, '30days': 30, '90days': 90 }
const REPORT_PERIODS = { today: 'today', '7days': 'week', '30days': 'month', '90days': 'quarter' } as const

/** The open store's zone, in which the sales are shown. */
export const storeZone = (): string => timeZoneOf(readOpenStore())

/** A period's start and end, as in the reports; an open end is absent. */
export function periodBounds({ period, customStart, customEnd }: PeriodChoice): {
  from?: string
  until?: string
} {
  const timeZone = storeZone()
  if (period !== 'custom') {
    return { from: getReportPeriodRange({ period: REPORT_PERIODS[period], timeZone }).start }
  }
  if (!customStart || !customEnd) return {}
  const { start, end } = getReportPeriodRange({ period, timeZone, customStart, customEnd })
  return { from: start, until: end }
}

/** The period's part of a file name. */
export function periodFileLabel({ period, customStart, customEnd }: PeriodChoice): string {
  if (period === 'today') return `today-${getStoreDay(storeZone())}`
  if (period === 'custom') return customStart && customEnd ? `${customStart}_to_${customEnd}` : 'custom-range'
  return `last-${DAYS[period]}-days`
}
