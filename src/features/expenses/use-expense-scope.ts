/*
 * Reads the period and view of the expenses page from the URL and offers setters that write them
 * back. Two valid dates of the user's own take precedence over a named range.
 */
import { useSearchParams } from 'react-router'
import { shiftDate } from '@/services/expenses/recurrence'
import { useStoreToday } from '@/services/reports/use-store-today'

export const RANGES = [
  { value: 'week', label: 'Last 7 days', back: { days: -7 } },
  { value: 'month', label: 'Last 30 days', back: { months: -1 } },
  { value: 'quarter', label: 'Last 3 months', back: { months: -3 } },
  { value: 'year', label: 'Last 12 months', back: { months: -12 } },
] as const

/**
 * The pattern checks the shape, the round trip the calendar: 2025-02-30 either rolls over into
 * March or is invalid, and fails both ways.
 */
const isDay = (text: string | null): text is string =>
  text !== null && /^[1-9]\d{3}-\d\d-\d\d$/.test(text) && new Date(text).toJSON()?.startsWith(text) === true

/** Which expenses the page shows. It is kept in the URL, so that it survives a reload. */
export function useExpenseScope() {
  const [parameters, setParameters] = useSearchParams()
  // A missing or unknown range falls back to the month.
  const range = RANGES.find(({ value }) => value === parameters.get('range')) ?? RANGES[1]
  const [from, to] = [parameters.get('from'), parameters.get('to')]
  const isCustom = isDay(from) && isDay(to)
  const today = useStoreToday()
  const period = isCustom ? { from, to } : { from: shiftDate(today, range.back), to: today }

  const change = (changes: Record<string, string>) =>
    setParameters(
      (now) => {
        // An empty value removes its parameter and names not listed stay as they are.
        for (const [name, value] of Object.entries(changes)) {
          if (value) now.set(name, value)
          else now.delete(name)
        }
        return now
      },
      { replace: true },
    )

  return {
    scope: { ...period, deleted: parameters.get('view') === 'deleted' },
    /** Null while dates of the user's own apply. */
    range: isCustom ? null : range,
    // The dates must be cleared too, or they would go on overriding the range.
    setRange: (range: string) => change({ range, from: '', to: '' }),
    setPeriod: (period: { from: string; to: string }) => change(period),
    setView: (view: string) => change({ view }),
  }
}
