import { utcToday } from '@/foundation/locale/dates'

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

/** A period's start and end, by the device's clock; an open end is absent. */
export function periodBounds(
  { period, customStart, customEnd }: PeriodChoice,
  now = new Date(),
): { from?: string; until?: string } {
  if (period === 'custom') {
    if (!customStart || !customEnd) return {}
    return {
      from: new Date(`${customStart}T00:00:00`).toISOString(),
      until: new Date(`${customEnd}T23:59:59.999`).toISOString(),
    }
  }
  const from = new Date(now)
  if (period === 'today') from.setHours(0, 0, 0, 0)
  else from.setDate(from.getDate() - DAYS[period])
  return { from: from.toISOString() }
}

/** The period's part of a file name. */
export function periodFileLabel({ period, customStart, customEnd }: PeriodChoice): string {
  if (period === 'today') return `today-${utcToday()}`
  if (period === 'custom') return customStart && customEnd ? `${customStart}_to_${customEnd}` : 'custom-range'
  return `last-${DAYS[period]}-days`
}
