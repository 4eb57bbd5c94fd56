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

/** Calendar arithmetic on "yyyy-mm-dd". Days beyond the end of the target month carry over into the next. */
export function shiftDate(date: string, { months = 0, days = 0 }: DateStep): string {
  const day = new Date(date)
  day.setUTCMonth(day.getUTCMonth() + months, day.getUTCDate() + days)
  return day.toISOString().slice(0, 10)
}

const PERIODS: Record<string, DateStep> = {
  daily: { days: 1 },
  weekly: { days: 7 },
  quarterly: { months: 3 },
  yearly: { months: 12 },
}

/** Agrees with the backend's `app.next_due_date`. */
export const calculateNextDueDate = (date: string, frequency: string) =>
  shiftDate(date, PERIODS[frequency] ?? { months: 1 })

const MOST_PROJECTED = 10

/** The due dates after `today`, as far as `daysAhead` and the schedule's end. */
export function projectDueDates(
  {
    next_due_date,
    end_date,
    frequency,
  }: { next_due_date: string; end_date: string | null; frequency: string },
  today: string,
  daysAhead: number,
): string[] {
  const horizon = shiftDate(today, { days: daysAhead })
  const last = end_date && end_date < horizon ? end_date : horizon
  const dates: string[] = []
  let date = next_due_date
  while (date <= last && dates.length < MOST_PROJECTED) {
    if (date > today) dates.push(date)
    date = calculateNextDueDate(date, frequency)
  }
  return dates
}
