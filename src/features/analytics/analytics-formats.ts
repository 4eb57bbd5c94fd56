const DAY_LABEL = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric', timeZone: 'UTC' })

export const formatRatePercent = (ratio: number) => `${(ratio * 100).toFixed(1)}%`

/** A calendar date reads the same in every time zone. */
export const formatUtcDayLabel = (day: string) => DAY_LABEL.format(new Date(day))

export function formatSessionDuration(seconds: number): string {
  if (!seconds) return '—'
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
