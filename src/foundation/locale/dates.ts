import { serverNow } from '@/foundation/runtime/server-clock'
import { formatCount } from '@/foundation/text/plural'

type Timestamp = string | number | Date | null | undefined

const NOTHING = '—'
const CALENDAR_DATE = /^\d{4}-\d{2}-\d{2}$/

/** Months in Hebrew or Arabic would turn the English line around in which they stand. */
const LOCALE = /^(ar|fa|he|ur)\b/.test(Intl.DateTimeFormat().resolvedOptions().locale) ? 'en-GB' : undefined

const formats = new Map<string, Intl.DateTimeFormat>()

function formatIn(zone: string | undefined, styles: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = `${zone} ${styles.dateStyle} ${styles.timeStyle}`
  let format = formats.get(key)
  if (!format) {
    try {
      format = new Intl.DateTimeFormat(LOCALE, { ...styles, timeZone: zone })
    } catch {
      // Unknown time zone: fall back to the device's.
      format = new Intl.DateTimeFormat(LOCALE, styles)
    }
    formats.set(key, format)
  }
  return format
}

function format(value: Timestamp, zone: string | undefined, styles: Intl.DateTimeFormatOptions): string {
  if (value === null || value === undefined || value === '') return NOTHING
  const date = new Date(value)
  if (Number.isNaN(date.getTime())) return NOTHING
  // A calendar date isn't an instant: it is the same day in every time zone.
  const isDay = typeof value === 'string' && CALENDAR_DATE.test(value)
  return formatIn(isDay ? 'UTC' : zone || undefined, styles).format(date)
}

/** A timestamp in the zone given, as a rule the open store's (`useStoreTimezone`); "—" where there is none. */
export function formatStoreDateTime(value: Timestamp, timeZone?: string): string {
  return format(value, timeZone, { dateStyle: 'medium', timeStyle: 'short' })
}

export function formatStoreDate(value: Timestamp, timeZone?: string): string {
  return format(value, timeZone, { dateStyle: 'medium' })
}

const DAY_OF_MONTH = new Intl.DateTimeFormat(LOCALE, { month: 'short', day: 'numeric', timeZone: 'UTC' })

/** A calendar date without its year, as on a chart's axis: "Dec 28". */
export const formatDayOfMonth = (day: string): string => DAY_OF_MONTH.format(new Date(day))

/** The days from which and until which something holds; null where neither is set. */
export function formatPeriod(first: string | null, last: string | null): string | null {
  if (first && last) return `${formatStoreDate(first)} - ${formatStoreDate(last)}`
  if (first) return `From ${formatStoreDate(first)}`
  return last ? `Until ${formatStoreDate(last)}` : null
}

export function formatStoreTime(value: Timestamp, timeZone?: string): string {
  return format(value, timeZone, { timeStyle: 'short' })
}

export function formatTimeAgo(timestamp: string | number | Date): string {
  const ago = (count: number, unit: string) => `${formatCount(count, unit)} ago`
  const minutes = Math.floor((serverNow() - new Date(timestamp).getTime()) / 60_000)
  if (Number.isNaN(minutes)) return NOTHING
  if (minutes < 1) return 'just now'
  if (minutes < 60) return ago(minutes, 'minute')
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? ago(hours, 'hour') : ago(Math.floor(hours / 24), 'day')
}

/** "5m ago", and from a week on the day; "never" without a time. */
export function formatShortTimeAgo(time: string | null | undefined): string {
  if (!time) return 'never'
  const minutes = Math.floor((serverNow() - new Date(time).getTime()) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `${hours}h ago`
  const days = Math.floor(hours / 24)
  if (days < 7) return `${days}d ago`
  return new Date(time).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })
}

/** Today in this device's time zone, as forms hold dates: texts that compare like the days they name. */
export function todayIsoDate(): string {
  const now = new Date(serverNow())
  const two = (value: number) => String(value).padStart(2, '0')
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`
}

/** A date may lie in the past only where it was stored so and has not been changed. */
const isNewlyPast = (date: string, original: string | null | undefined, today = todayIsoDate()) =>
  date !== original && date < today

export interface DateRules {
  label?: string
  required?: boolean
  /** The date as it is stored. */
  original?: string | null
  /** Where it isn't this device's: a store has its own. */
  today?: string
}

export function validateDateNotPast(
  date: string | null | undefined,
  { label = 'Date', required, original, today }: DateRules = {},
): string | undefined {
  if (!date) return required === false ? undefined : `${label} is required`
  return isNewlyPast(date, original, today) ? `${label} cannot be in the past` : undefined
}

export interface DateRange {
  startDate?: string | null
  endDate?: string | null
  originalStartDate?: string | null
  startLabel?: string
  endLabel?: string
  today?: string
}

export function validateDateRange({
  startDate,
  endDate,
  originalStartDate,
  startLabel = 'Start date',
  endLabel = 'End date',
  today,
}: DateRange): { startDate?: string; endDate?: string } {
  const errors: { startDate?: string; endDate?: string } = {}
  if (!startDate) errors.startDate = `${startLabel} is required`
  if (!endDate) errors.endDate = `${endLabel} is required`
  if (!startDate || !endDate) return errors
  if (isNewlyPast(startDate, originalStartDate, today))
    errors.startDate = `${startLabel} cannot be in the past`
  if (endDate < startDate) errors.endDate = `${endLabel} must be on or after the ${startLabel.toLowerCase()}`
  return errors
}

/** The earliest day that a date field offers: today, or the past day that it already holds. */
export function clampDateToToday(date: string | null | undefined): string {
  const today = todayIsoDate()
  return date && date < today ? date : today
}
