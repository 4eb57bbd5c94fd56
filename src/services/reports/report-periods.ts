import { TZDate } from '@date-fns/tz'
import { DEFAULT_STORE_TIME_ZONE } from '@/foundation/locale/default-time-zone'
import { serverNow } from '@/foundation/runtime/server-clock'

export type ReportPeriod = 'today' | 'day' | 'yesterday' | 'week' | 'month' | 'quarter' | 'year' | 'custom'

/** In-store sales, online orders or both. */
export type ReportChannel = 'both' | 'pos' | 'online'

/** ISO instants, both inclusive. */
export interface ReportDateRange {
  start: string
  end: string
}

export interface ReportPeriodInput {
  period: ReportPeriod
  /** The store's zone (`useStoreTimezone`). */
  timeZone: string
  /** YYYY-MM-DD; read only for the period 'custom'. */
  customStart?: string
  customEnd?: string
}

const ROLLING_DAYS: Partial<Record<ReportPeriod, number>> = { week: 7, quarter: 90, year: 365 }

const toIso = (time: number) => new Date(time).toISOString()

/** The store's wall clock. A zone unknown to the runtime falls back to the default, as in the database. */
function clockIn(timeZone: string, now = serverNow()): TZDate {
  const clock = new TZDate(now, timeZone)
  return Number.isNaN(clock.getTime()) ? new TZDate(now, DEFAULT_STORE_TIME_ZONE) : clock
}

/** The date and time on the store's clocks, as the UTC time of what it returns: spreadsheets know no time zones. */
export function storeClock(timeZone: string, at: number): Date {
  return new Date(at - clockIn(timeZone, at).getTimezoneOffset() * 60_000)
}

/** The store's date as YYYY-MM-DD, today's or that of a time, or some months and days before. A day that a month lacks rolls over. */
export function getStoreDay(timeZone: string, { at = serverNow(), monthsAgo = 0, daysAgo = 0 } = {}): string {
  const now = clockIn(timeZone, at)
  return toIso(Date.UTC(now.getFullYear(), now.getMonth() - monthsAgo, now.getDate() - daysAgo)).slice(0, 10)
}

/** From the first day's midnight to the last millisecond of the last day, in the store's zone. */
export function getDaysRange(firstDay: string, lastDay: string, timeZone: string): ReportDateRange {
  const zone = clockIn(timeZone).timeZone
  const midnight = (day: string, daysLater: number) => {
    const date = new Date(day)
    return new TZDate(
      date.getUTCFullYear(),
      date.getUTCMonth(),
      date.getUTCDate() + daysLater,
      zone,
    ).getTime()
  }
  return { start: toIso(midnight(firstDay, 0)), end: toIso(midnight(lastDay, 1) - 1) }
}

/** Weeks, months, quarters and years are rolling windows that end now. An incomplete custom period is a month. */
export function getReportPeriodRange({
  period,
  timeZone,
  customStart,
  customEnd,
}: ReportPeriodInput): ReportDateRange {
  if (period === 'custom' && customStart && customEnd) return getDaysRange(customStart, customEnd, timeZone)
  if (period === 'yesterday') {
    const yesterday = getStoreDay(timeZone, { daysAgo: 1 })
    return getDaysRange(yesterday, yesterday, timeZone)
  }
  const now = serverNow()
  if (period === 'today' || period === 'day') {
    const today = getStoreDay(timeZone)
    return { start: getDaysRange(today, today, timeZone).start, end: toIso(now) }
  }
  const start = clockIn(timeZone, now)
  start.setDate(start.getDate() - (ROLLING_DAYS[period] ?? 30))
  return { start: toIso(start.getTime()), end: toIso(now) }
}
