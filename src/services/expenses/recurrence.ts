export const RECURRING_FREQUENCY_OPTIONS = [
  { value: 'daily', label: 'Daily', description: 'Every day' },
  { value: 'weekly', label: 'Weekly', description: 'Every week' },
  { value: 'monthly', label: 'Monthly', description: 'Every month' },
  { value: 'quarterly', label: 'Quarterly', description: 'Every 3 months' },
  { value: 'yearly', label: 'Yearly', description: 'Every year' },
] as const

export interface DateStep {
  months?: number
  days?: number
}

/** Calendar arithmetic on "yyyy-mm-dd". A step of months stops at the last day of a shorter month. */
export function shiftDate(date: string, { months = 0, days = 0 }: DateStep): string {
  const day = new Date(date)
  const dayOfMonth = day.getUTCDate()
  day.setUTCMonth(day.getUTCMonth() + months + 1, 0)
  day.setUTCDate(Math.min(dayOfMonth, day.getUTCDate()) + days)
  return day.toISOString().slice(0, 10)
}

const PERIODS: Record<string, DateStep> = {
  daily: { days: 1 },
  weekly: { days: 7 },
  quarterly: { months: 3 },
  yearly: { months: 12 },
}

const dayOf = (date: string) => Number(date.slice(8))

/** After a short month the schedule returns to the day it started on. Agrees with `app.next_due_date`. */
export function calculateNextDueDate(date: string, frequency: string, startDate = date): string {
  const { months, days } = PERIODS[frequency] ?? { months: 1 }
  if (!months) return shiftDate(date, { days })
  const isMonthEnd = dayOf(shiftDate(date, { days: 1 })) === 1
  const day = isMonthEnd ? Math.max(dayOf(date), dayOf(startDate)) : dayOf(date)
  // Counted from January, which has every day.
  return shiftDate(`${date.slice(0, 4)}-01-${String(day).padStart(2, '0')}`, {
    months: Number(date.slice(5, 7)) - 1 + months,
  })
}

const MOST_PROJECTED = 10

/** The due dates after `today`, as far as `daysAhead` and the schedule's end. */
export function projectDueDates(
  {
    start_date,
    next_due_date,
    end_date,
    frequency,
  }: { start_date: string; next_due_date: string; end_date: string | null; frequency: string },
  today: string,
  daysAhead: number,
): string[] {
  const horizon = shiftDate(today, { days: daysAhead })
  const last = end_date && end_date < horizon ? end_date : horizon
  const dates: string[] = []
  let date = next_due_date
  while (date <= last && dates.length < MOST_PROJECTED) {
    if (date > today) dates.push(date)
    date = calculateNextDueDate(date, frequency, start_date)
  }
  return dates
}
