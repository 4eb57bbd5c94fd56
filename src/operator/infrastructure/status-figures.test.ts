/*
 * Checks the pure figures at their limits: the outage gap, the number of trend points and days
 * without checks.
 */
import { expect, test } from 'vitest'
import { describeDay, groupOutages, latencyTrend, type Overall, uptimeDays } from './status-figures'

/**
 * Minutes count from the Unix epoch, which makes the expected ISO times easy to read. The results
 * are empty, so no worker has a latency.
 */
const check = (minute: number, overall: Overall, latency_ms: number | null = null) => ({
  id: String(minute),
  checked_at: new Date(minute * 60_000).toISOString(),
  overall,
  latency_ms,
  results: {},
})

test('failed checks up to ten minutes apart are one outage', () => {
  // From 0 to 10 minutes is exactly the allowed gap and joins; 10 to 20.001 is just over it and
  // splits.
  const outages = groupOutages([check(0, 'down'), check(10, 'degraded'), check(20.001, 'degraded')])
  expect(outages).toMatchObject([
    { count: 1, worst: 'degraded' },
    { count: 2, worst: 'down', start: '1970-01-01T00:00:00.000Z', end: '1970-01-01T00:10:00.000Z' },
  ])
})

test('a trend needs four points, skips missing latencies and thins a long history', () => {
  const rising = Array.from({ length: 301 }, (_, hour) => check(hour * 60, 'ok', hour * 10))
  // The fourth check has no latency, so three points remain: 0, 10 and 20, with a mean of 10.
  expect(latencyTrend([...rising.slice(0, 3), check(200, 'ok')], 'gateway')).toMatchObject({
    slope: 0,
    average: 10,
  })
  expect(latencyTrend(rising.slice(0, 4), 'gateway').slope).toBeCloseTo(10)
  // 301 points go into buckets of two, which makes 150 pairs and one single.
  expect(latencyTrend(rising, 'gateway').points).toHaveLength(151)
  expect(latencyTrend(rising, 'orders').points).toEqual([])
})

test('days without checks stay out of the average uptime', () => {
  const { slots, average } = uptimeDays(
    [
      { day: '2026-03-01', total: 10, ok_count: 1, worst: 'down' },
      { day: '2026-03-02', total: 10, ok_count: 9, worst: 'ok' },
    ],
    Date.parse('2026-03-02T23:59:00Z'),
  )
  // The mean of 10 and 90. Counting the 28 empty days as 0 would pull it down to about 3.
  expect(average).toBe(50)
  expect(slots.slice(-3).map(describeDay)).toEqual([
    '2026-02-28 — no data',
    '2026-03-01 — 10% uptime · Outage: 9 of 10 checks failed',
    '2026-03-02 — 90% uptime (10 checks, 1 brief failure)',
  ])
})
