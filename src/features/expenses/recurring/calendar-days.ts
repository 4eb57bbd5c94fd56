/*
 * Turns the due dates of recurring expenses into days with totals, and works out the cells and
 * labels of a month calendar. Dates are year-month-day strings, which `new Date` reads as midnight
 * UTC. Weekdays and labels therefore have to be taken in UTC too, or time zones behind it would
 * show the day before.
 */
import { shiftDate } from '@/services/expenses/recurrence'
import type {
  RecurringExpenseTemplate,
  UpcomingRecurringExpense,
} from '@/services/expenses/recurring-expense-service'

export interface DueDay {
  date: string
  templates: RecurringExpenseTemplate[]
  total: number
}

/**
 * Merges templates that share a day: two of 100 and 50 due on one date give one entry with both
 * and a total of 150. A day without any has no entry at all.
 */
export function dueByDay(upcoming: UpcomingRecurringExpense[]): Map<string, DueDay> {
  const days = new Map<string, DueDay>()
  for (const { template, upcoming_dates } of upcoming) {
    for (const date of upcoming_dates) {
      const { templates = [], total = 0 } = days.get(date) ?? {}
      days.set(date, { date, templates: [...templates, template], total: total + template.amount })
    }
  }
  return days
}

/** Six weeks, from the Sunday on or before the month's first day. */
export function gridDays(firstOfMonth: string): string[] {
  // Sunday is 0. January 2027 starts on a Friday, so `weekday` is 5: cell 0 is 2026-12-27, cell 5
  // is the first of the month and cell 41 is 2027-02-06.
  const weekday = new Date(firstOfMonth).getUTCDay()
  return Array.from({ length: 42 }, (_, cell) => shiftDate(firstOfMonth, { days: cell - weekday }))
}

const formatAs = (options: Intl.DateTimeFormatOptions) => (date: string) =>
  new Date(date).toLocaleDateString('en-US', { ...options, timeZone: 'UTC' })

export const formatMonth = formatAs({ month: 'long', year: 'numeric' })
export const formatShortDay = formatAs({ month: 'short', day: '2-digit', year: 'numeric' })
export const formatLongDay = formatAs({ weekday: 'long', month: 'long', day: '2-digit', year: 'numeric' })
