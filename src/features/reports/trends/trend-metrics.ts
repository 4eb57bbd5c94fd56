/*
 * Fits a straight line to daily figures and reads a trend class, a forecast and outliers from it.
 * Rows go through buildTrendSeries first, which sorts them by date, and its result goes to
 * computeTrendMetrics, which relies on that order. Both fit the same rounded values, so the trend
 * beside a day agrees with the expected figure of an anomaly.
 */
import type { DailyTrendRow } from '@/services/reports/reports-service'

export type TrendMetric = 'revenue' | 'transactions' | 'customers'
export type TrendClass = 'strong_up' | 'moderate_up' | 'stable' | 'moderate_down' | 'strong_down'

export type TrendSeriesPoint = { date: string; value: number; trend: number }

export interface TrendMetrics {
  overallTrend: TrendClass
  trendStrength: number
  seasonalityDetected: boolean
  seasonalPattern: { month: number; averageValue: number; seasonalityIndex: number; description: string }[]
  forecastAccuracy: number
  nextPeriodPrediction: number
  confidence: number
  anomalies: { date: string; value: number; expected: number; deviation: number }[]
}

export const MIN_TREND_POINTS = 3
export const FULL_CONFIDENCE_POINTS = 30

/**
 * One shared object is returned for every series that is too short, so callers must not change it.
 */
const NO_METRICS: TrendMetrics = {
  overallTrend: 'stable',
  trendStrength: 0,
  seasonalityDetected: false,
  seasonalPattern: [],
  forecastAccuracy: 0,
  nextPeriodPrediction: 0,
  confidence: 0,
  anomalies: [],
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
const mean = (values: number[]) => (values.length > 0 ? sum(values) / values.length : 0)

/** Least squares over the positions 0, 1, 2…, which count days with sales, not calendar days. */
function fitLine(values: number[]) {
  const n = values.length
  const sumX = (n * (n - 1)) / 2
  const sumXX = (n * (n - 1) * (2 * n - 1)) / 6
  const sumXY = sum(values.map((value, x) => value * x))
  // For 10, 20, 30 the sums are 3, 5 and 80, so the slope is (3 * 80 - 3 * 60) / (3 * 5 - 9) = 10.
  // A single value would make the divisor zero, hence the flat line.
  const slope = n > 1 ? (n * sumXY - sumX * sum(values)) / (n * sumXX - sumX ** 2) : 0
  const intercept = (sum(values) - slope * sumX) / n
  const at = (x: number) => slope * x + intercept
  return { slope, at, expectedAt: (x: number) => Math.max(0, at(x)) }
}

export function buildTrendSeries(days: DailyTrendRow[], metric: TrendMetric): TrendSeriesPoint[] {
  // The map makes a new array, so sorting leaves the caller's rows alone. It must come before the
  // fit, which takes the position in the array as x.
  const points = days
    .map((day) => ({
      date: day.date,
      value: Math.round(day[metric]),
    }))
    .sort((a, b) => a.date.localeCompare(b.date))
  const line = fitLine(points.map(({ value }) => value))
  return points.map((point, x) => ({ ...point, trend: Math.round(line.expectedAt(x)) }))
}

/** By the change in a day, in percent of an average day. */
function classify(slope: number): TrendClass {
  // A slope of 3 on an average of 200 arrives as 1.5, a moderate rise. A value on a limit falls to
  // the lower class: 5 is moderate_up, 1 is stable, -1 is moderate_down.
  if (slope > 5) return 'strong_up'
  if (slope > 1) return 'moderate_up'
  if (slope > -1) return 'stable'
  return slope > -5 ? 'moderate_down' : 'strong_down'
}

function findSeasons(series: TrendSeriesPoint[], overallMean: number) {
  const months = Array.from({ length: 12 }, (_, month) =>
    series.filter(({ date }) => new Date(date).getUTCMonth() === month).map(({ value }) => value),
  )
  // Months without points are left out, or their mean of 0 would be the lowest and no season could
  // be detected.
  const averages = months.filter((values) => values.length > 0).map(mean)
  const lowest = Math.min(...averages)
  return {
    seasonalityDetected: lowest > 0 && Math.max(...averages) / lowest > 1.3,
    seasonalPattern: months.map(mean).map((average, month) => ({
      month,
      averageValue: Math.round(average),
      seasonalityIndex: overallMean > 0 ? average / overallMean : 0,
      description:
        average > 1.1 * overallMean
          ? 'Peak Season'
          : average < 0.9 * overallMean
            ? 'Off Season'
            : 'Normal Season',
    })),
  }
}

export function computeTrendMetrics(series: TrendSeriesPoint[]): TrendMetrics {
  const n = series.length
  if (n < MIN_TREND_POINTS) return NO_METRICS
  const values = series.map(({ value }) => value)
  const average = mean(values)
  const line = fitLine(values)

  const last = values.at(-1) ?? 0
  // With 30 days ending at 120 the scale is 4, so a slope of 2 gives a strength of 50. If the last
  // day is zero the best day is used, and 1 if all are zero, which avoids 0 / 0.
  const scale = (last > 0 ? last : Math.max(0, ...values)) / n || 1
  const variation = sum(values.map((value) => (value - average) ** 2))
  const fit = variation === 0 ? 0 : 1 - sum(values.map((value, x) => (value - line.at(x)) ** 2)) / variation
  // A fit of 0.5 over 15 days gives 50 + 10 = 60. The result stays within 30 to 95, however poor
  // or perfect the fit.
  const confidence = Math.round(
    Math.min(Math.max(fit * 100 + Math.min(n / FULL_CONFIDENCE_POINTS, 1) * 20, 30), 95),
  )

  return {
    overallTrend: classify(average > 0 ? (line.slope / average) * 100 : 0),
    trendStrength: Math.round(Math.min(Math.abs(line.slope) / scale, 1) * 100),
    ...findSeasons(series, average),
    forecastAccuracy: confidence,
    nextPeriodPrediction: Math.round(line.expectedAt(n)),
    confidence,
    anomalies: series
      .map(({ date, value }, x) => {
        // An expected value of 0 gives a deviation of 0, as there is nothing to divide by. The
        // percentage is rounded before it is filtered, so 30.4 is dropped and 30.5 is kept as 31;
        // of those left, the five latest remain.
        const expectedValue = line.expectedAt(x)
        const deviation = expectedValue > 0 ? Math.abs(value - expectedValue) / expectedValue : 0
        return { date, value, expected: Math.round(expectedValue), deviation: Math.round(deviation * 100) }
      })
      .filter(({ deviation }) => deviation > 30)
      .slice(-5),
  }
}
