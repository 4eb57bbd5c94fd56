/*
 * Pins the trend calculation to known numbers and checks when the cache reuses a result. The
 * helpers build daily rows from bare values, starting on 30 January so that even short series
 * cross into February.
 */
import { expect, test, vi } from 'vitest'
import { buildTrendSeries, computeTrendMetrics } from './trend-metrics'
import { analyzeTrend, type TrendInputs } from './trend-metrics-cache'

/** One value a day from 30 January on. */
const days = (values: number[]) =>
  values.map((revenue, index) => ({
    date: new Date(Date.UTC(2025, 0, 30 + index)).toISOString().slice(0, 10),
    revenue,
    transactions: 1,
    customers: 1,
    avgOrderValue: revenue,
  }))

/**
 * Passes the rows newest first, so the expected results also depend on the series being put into
 * date order.
 */
const metricsOf = (values: number[]) =>
  computeTrendMetrics(buildTrendSeries(days(values).reverse(), 'revenue'))

// Only the listed properties are compared. In the second case the mean is 120, and 200 lies 80
// above it, a deviation of 67%. Falling 2, 1, 0 would continue to -1, but the forecast stops at 0.
test.each<[number[], object]>([
  [
    [100, 120, 90, 160, 130],
    {
      overallTrend: 'strong_up',
      trendStrength: 38,
      confidence: 37,
      nextPeriodPrediction: 150,
      anomalies: [],
    },
  ],
  [
    [100, 100, 200, 100, 100],
    {
      overallTrend: 'stable',
      confidence: 30,
      anomalies: [{ date: '2025-02-01', expected: 120, deviation: 67 }],
    },
  ],
  [[0, 0, 0], { confidence: 30, trendStrength: 0, seasonalityDetected: false }],
  [Array.from({ length: 30 }, (_, x) => 100 + 5 * x), { overallTrend: 'moderate_up', confidence: 95 }],
  [[2, 1, 0], { overallTrend: 'strong_down', nextPeriodPrediction: 0, trendStrength: 100 }],
  [[100_000, 100_005, 100_010], { overallTrend: 'stable' }],
  [[100, 100, 125, 125], { seasonalityDetected: false }],
  [[1, 2], { confidence: 0, seasonalPattern: [] }],
])('the metrics of %j', (values, expected) => {
  expect(metricsOf(values)).toMatchObject(expected)
})

test('months are measured against the mean of all days', () => {
  // The mean of all days is 350. January averages 450, which gives 1.29, and February 250, which
  // gives 0.71; March has no days and gets 0.
  const { seasonalityDetected, seasonalPattern } = metricsOf([400, 500, 200, 300])
  expect(seasonalityDetected).toBe(true)
  expect(
    seasonalPattern.slice(0, 3).map((month) => `${month.description} ${month.seasonalityIndex.toFixed(2)}`),
  ).toEqual(['Peak Season 1.29', 'Off Season 0.71', 'Off Season 0.00'])
})

test('metrics are reused for six hours, and only for the same inputs', () => {
  // Unreadable text to begin with, so the first call must survive a parse error and calculate.
  let stored = 'not JSON'
  const setItem = vi.fn((_: string, text: string) => {
    stored = text
  })
  vi.stubGlobal('localStorage', { getItem: () => stored, setItem })
  const inputs: TrendInputs = {
    data: {
      revenue: 6,
      transactions: 3,
      customers: 0,
      growth: { revenue: 0, transactions: 0, customers: 0 },
    },
    selectedMetric: 'revenue',
    dateRange: 'month',
    dailyTrends: days([1, 2, 3]),
  }
  // Returns the number of writes so far; a count that stays the same means the cached metrics were
  // reused.
  const writesAt = (time: string, changes: Partial<TrendInputs> = {}) => {
    vi.setSystemTime(`2025-03-01T${time}Z`)
    analyzeTrend({ ...inputs, ...changes })
    return setItem.mock.calls.length
  }
  // The second call falls within six hours, the third exactly on the limit, and the fourth differs
  // only in its metric.
  expect([
    writesAt('00:00'),
    writesAt('05:59'),
    writesAt('06:00'),
    writesAt('06:00', { selectedMetric: 'customers' }),
  ]).toEqual([1, 1, 2, 3])
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
