/**
 * Formats chart values, days and labels for axes, tooltips and legends, accepting unknown input
 * because row values are not typed.
 */
const thousands = (value: number, decimals: number) => `${(value / 1000).toFixed(decimals)}k`

/** Compact for axes, in full for tooltips. */
export function formatChartValue(
  input: unknown,
  valueFormat?: string,
  currency?: string,
  compact = true,
): string {
  // Input that is not a number becomes 0; the size ignores the sign, so -12000 shortens to "-12k".
  const value = Number(input) || 0
  const size = Math.abs(value)
  // Plain numbers shorten from 10,000, currency already from 1,000: 1500 becomes "1.5k".
  if (valueFormat !== 'currency')
    return compact && size >= 10_000 ? thousands(value, 0) : value.toLocaleString()
  const amount =
    compact && size >= 1000
      ? thousands(value, size >= 10_000 ? 0 : 1)
      : value.toLocaleString(undefined, { maximumFractionDigits: compact ? 0 : 2 })
  return currency ? `${currency} ${amount}` : amount
}

/** In UTC, so that the day never shifts with the viewer's zone. */
export function formatChartDay(value: unknown): string {
  const text = String(value)
  if (!/^\d{4}-\d\d-\d\d$/.test(text)) return text
  return new Date(text).toLocaleDateString(undefined, { month: 'short', day: 'numeric', timeZone: 'UTC' })
}

/**
 * The ellipsis counts towards `max`: a limit of 12 keeps 11 characters.
 */
export function truncateLabel(value: unknown, max: number): string {
  const text = String(value)
  return text.length > max ? `${text.slice(0, max - 1)}…` : text
}
