/*
 * Judges a template's schedule against a given day. Both functions expect yyyy-mm-dd texts, which
 * isDue can compare directly because their text order is their date order.
 */
import { DAY_MS } from '@/foundation/locale/durations'
import { formatCount } from '@/foundation/text/plural'
import type { Tone } from '@/ui/badge'

/** Whether "Process Due Expenses" would record it now. */
export const isDue = (
  {
    is_active,
    next_due_date,
    end_date,
  }: { is_active: boolean | null; next_due_date: string; end_date: string | null },
  today: string,
): boolean => Boolean(is_active) && next_due_date <= today && (!end_date || next_due_date <= end_date)

export function scheduleStatus(
  { is_active, next_due_date }: { is_active: boolean; next_due_date: string },
  today: string,
): { label: string; tone: Tone } {
  // Comes first, so a paused template never reads as overdue.
  if (!is_active) return { label: 'Paused', tone: 'neutral' }
  // Date-only texts parse as midnight UTC, so the difference is a whole number of days, whatever
  // the clock changes.
  const days = (Date.parse(next_due_date) - Date.parse(today)) / DAY_MS
  if (days < 0) return { label: `Overdue (${-days} days)`, tone: 'danger' }
  if (days === 0) return { label: 'Due Today', tone: 'warning' }
  return days <= 3
    ? { label: `Due in ${formatCount(days, 'day')}`, tone: 'warning' }
    : { label: 'Active', tone: 'success' }
}
