/*
 * Builds the trend series and supplies its metrics, from local storage when the same inputs were
 * analysed less than six hours ago. The storage holds a single entry, so analysing another metric
 * or period replaces the previous one.
 */
import type { ReportPeriod } from '@/services/reports/report-periods'
import type { DailyTrendRow } from '@/services/reports/reports-service'
import {
  buildTrendSeries,
  computeTrendMetrics,
  MIN_TREND_POINTS,
  type TrendMetric,
  type TrendMetrics,
} from './trend-metrics'

const KEY = 'trend_analysis_metrics_cache'
/**
 * Raise this when the stored shape or the calculation changes; entries with another number are
 * then ignored.
 */
const VERSION = 2
const LIFETIME_MS = 6 * 3_600_000

export interface TrendInputs {
  data: {
    revenue: number
    transactions: number
    customers: number
    growth: { revenue: number; transactions: number; customers: number }
  }
  selectedMetric: TrendMetric
  dateRange: ReportPeriod
  dailyTrends: DailyTrendRow[]
}

interface CacheEntry {
  metrics: TrendMetrics
  timestamp: number
  dataHash: string
  version: number
}

/**
 * The full JSON text and not a digest, so different figures cannot collide. The order of the daily
 * rows counts too.
 */
const trendInputsHash = ({ data, selectedMetric, dateRange, dailyTrends }: TrendInputs) =>
  JSON.stringify({ data, selectedMetric, dateRange, dailyTrends })

function readTrendMetricsCache(): CacheEntry | null {
  try {
    const entry: CacheEntry | null = JSON.parse(localStorage.getItem(KEY) ?? 'null')
    // A missing entry parses to null and fails the version check. An entry aged exactly six hours
    // has expired.
    return entry?.version === VERSION && Date.now() - entry.timestamp < LIFETIME_MS ? entry : null
  } catch {
    return null
  }
}

/** Best effort: storage may be full or blocked. */
function writeTrendMetricsCache(metrics: TrendMetrics, dataHash: string): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ metrics, timestamp: Date.now(), dataHash, version: VERSION }))
  } catch {}
}

/** The series and its metrics. The latest metrics are reused for six hours while the inputs stay the same. */
export function analyzeTrend(inputs: TrendInputs) {
  const series = buildTrendSeries(inputs.dailyTrends, inputs.selectedMetric)
  const dataHash = trendInputsHash(inputs)
  const cached = readTrendMetricsCache()
  if (cached?.dataHash === dataHash) return { series, metrics: cached.metrics }
  const metrics = computeTrendMetrics(series)
  // Too short a series is not stored, which leaves an earlier entry in place.
  if (series.length >= MIN_TREND_POINTS) writeTrendMetricsCache(metrics, dataHash)
  return { series, metrics }
}
