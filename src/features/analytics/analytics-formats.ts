/**
 * Writes analytics figures as short text: a ratio of 0.125 becomes 12.5%, and 125 seconds become
 * 2m 5s.
 */
export const formatRatePercent = (ratio: number) => `${(ratio * 100).toFixed(1)}%`

export function formatSessionDuration(seconds: number): string {
  if (!seconds) return '—'
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
