/*
 * Turns stored status checks into the figures and texts that the infrastructure page shows. It has
 * no state and calls no backend; even the current time is passed in. Latencies are thinned before
 * the trend is computed, daily rows are laid over a fixed run of 30 days, and failed checks are
 * merged into outages.
 */
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'

const HOUR_MS = 3_600_000
const OUTAGE_GAP_MS = 600_000
const MOST_POINTS = 300

export type Overall = 'ok' | 'degraded' | 'down'

export interface StatusCheck {
  id: string
  checked_at: string
  overall: Overall
  latency_ms: number | null
  results: { workers?: Record<string, { status: string; latency_ms: number | null }> }
}

export interface DailyUptime {
  day: string
  total: number
  ok_count: number
  worst: Overall
}

export const STATUS_TONES = { ok: 'success', degraded: 'warning', down: 'danger' } as const

/**
 * Expects whole minutes: 59 gives "59m" and 125 gives "2h 5m".
 */
export const formatMinutes = (minutes: number) =>
  minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`

export const formatLatency = (ms: number | null | undefined) => (ms == null ? '—' : `${ms}ms`)

/**
 * Gives the keys of the workers whose status isn't ok, or an empty list when a check has no worker
 * results.
 */
export const failingWorkers = ({ results }: StatusCheck) =>
  Object.entries(results.workers ?? {}).flatMap(([key, { status }]) => (status === 'ok' ? [] : [key]))

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
/**
 * An empty list gives 0 instead of NaN from dividing by zero.
 */
const mean = (values: number[]) => (values.length ? sum(values) / values.length : 0)

type TrendPoint = { t: number; label: string; ms: number }

function downSample(points: TrendPoint[]): TrendPoint[] {
  if (points.length <= MOST_POINTS) return points
  // Rounded up, so the result never exceeds the maximum: 301 points give size 2 and 151 buckets,
  // 900 give size 3 and 300.
  const size = Math.ceil(points.length / MOST_POINTS)
  return points.flatMap((first, index) => {
    if (index % size) return []
    const bucket = points.slice(index, index + size)
    // Time and label come from the middle point, the latency from the mean of the bucket. A last
    // bucket may be shorter, and one of a single point gives that point.
    const middle = bucket[Math.floor(bucket.length / 2)] ?? first
    return { ...middle, ms: Math.round(mean(bucket.map(({ ms }) => ms))) }
  })
}

/** The latencies of a worker or of 'gateway', their mean, and their least-squares slope in ms an hour. */
export function latencyTrend(history: StatusCheck[], key: string) {
  const points = downSample(
    history.flatMap(({ checked_at, latency_ms, results }) => {
      // A check without a latency for this key is skipped, not counted as 0, which would drag the
      // mean down.
      const ms = key === 'gateway' ? latency_ms : results.workers?.[key]?.latency_ms
      return ms == null ? [] : { t: Date.parse(checked_at), label: formatStoreDateTime(checked_at), ms }
    }),
  )
  const average = mean(points.map(({ ms }) => ms))
  const middle = mean(points.map(({ t }) => t))
  // Hours from the mean time, so the slope comes out per hour and the sums stay small.
  const hours = ({ t }: TrendPoint) => (t - middle) / HOUR_MS
  const spread = sum(points.map((point) => hours(point) ** 2))
  // Latencies of 0, 10, 20 and 30 at hourly steps lie -1.5, -0.5, 0.5 and 1.5 hours from the
  // middle. The products add up to 50 and the squares to 5, so the slope is 10. A spread of 0
  // means that all points share one time, where a division would give NaN.
  const slope =
    points.length < 4 || !spread
      ? 0
      : sum(points.map((point) => hours(point) * (point.ms - average))) / spread
  return { points, average, slope }
}

export interface DaySlot {
  date: string
  ok: number
  total: number
  worst: Overall
}

/**
 * Needs a total above 0. Both callers rule out empty days first.
 */
export const uptimeOf = ({ ok, total }: DaySlot) => (ok / total) * 100

/** The last 30 UTC days, oldest first, and the mean uptime of those that have checks. */
export function uptimeDays(daily: DailyUptime[], now: number) {
  const slots = Array.from({ length: 30 }, (_, index): DaySlot => {
    const date = new Date(now - (29 - index) * 24 * HOUR_MS).toISOString().slice(0, 10)
    // Compares the date part only, so a day that carries a time still matches. A day without a row
    // gets a total of 0 and worst 'ok', so total has to be looked at before worst.
    const row = daily.find(({ day }) => day.startsWith(date))
    return { date, ok: row?.ok_count ?? 0, total: row?.total ?? 0, worst: row?.worst ?? 'ok' }
  })
  // Each day weighs the same, however many checks it has.
  return { slots, average: mean(slots.filter(({ total }) => total > 0).map(uptimeOf)) }
}

export function describeDay(slot: DaySlot): string {
  const { date, ok, total, worst } = slot
  if (total === 0) return `${date} — no data`
  const failedCount = total - ok
  const uptime = `${date} — ${Math.round(uptimeOf(slot))}% uptime`
  // Failures on a day whose worst is still 'ok' are called brief failures below instead of an
  // outage.
  if (worst !== 'ok')
    return `${uptime} · ${worst === 'degraded' ? 'Degraded' : 'Outage'}: ${failedCount} of ${total} checks failed`
  return `${uptime} (${total} checks${failedCount > 0 ? `, ${formatCount(failedCount, 'brief failure')}` : ''})`
}

interface Outage {
  start: string
  end: string
  worst: Overall
  count: number
}

/** Groups failed checks, oldest first, that are at most 10 minutes apart. The newest outage comes first. */
export function groupOutages(failed: StatusCheck[]): Outage[] {
  const outages: Outage[] = []
  // Walks from the newest check back, on a copy, because reverse() would change the caller's
  // array.
  for (const { checked_at, overall } of [...failed].reverse()) {
    const open = outages.at(-1)
    // Measured from the earliest check of the open outage, not from its end, so a long outage
    // keeps growing while each step is at most ten minutes.
    if (!open || Date.parse(open.start) - Date.parse(checked_at) > OUTAGE_GAP_MS) {
      outages.push({ start: checked_at, end: checked_at, worst: overall, count: 1 })
      continue
    }
    // Going back in time moves the start and leaves the end at the newest check.
    open.start = checked_at
    open.count++
    if (overall === 'down') open.worst = 'down'
  }
  return outages
}
