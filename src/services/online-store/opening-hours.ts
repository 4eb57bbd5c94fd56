/**
 * Turns weekday numbers, clock times and dates into English text for display; days count from
 * Sunday as 0, as `Date.getDay()` does.
 */
export const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'].map(
  (label, value) => ({ value, label }),
)

export const getDayName = (day: number) => WEEKDAYS[day]?.label ?? 'Unknown'

/** "17:00" as "5:00 PM". */
export function formatTime(time: string | null | undefined): string {
  if (!time) return ''
  const [hours, minutes] = time.split(':')
  // Hours 0 and 12 leave no remainder, so `|| 12` steps in: "00:30" gives 12:30 AM, "12:30" gives
  // 12:30 PM.
  return `${Number(hours) % 12 || 12}:${minutes} ${Number(hours) < 12 ? 'AM' : 'PM'}`
}

/** A calendar date as "Mon, Jan 6, 2025", the same in every time zone. */
export function formatDate(date: string | null | undefined, month: 'short' | 'long' = 'short'): string {
  if (!date) return ''
  // A date without a time parses as midnight UTC, so local formatting would show the day before
  // west of Greenwich.
  return new Date(date).toLocaleDateString('en-US', {
    weekday: 'short',
    month,
    day: 'numeric',
    year: 'numeric',
    timeZone: 'UTC',
  })
}
