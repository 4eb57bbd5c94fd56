/*
 * Shows how one chosen metric develops over the report's days: its trend, seasonality and
 * forecast. TrendAnalysisView first checks that there are enough days and otherwise explains what
 * is missing. Only then does it mount TrendAnalysis, which keeps the chosen metric and sub-tab as
 * state and gets series and metrics from analyzeTrend. The panels and cards below share that one
 * result, so they cannot disagree with each other.
 */
import { ChartLine } from 'lucide-react'
import { useId, useMemo, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import type { ReportPeriod } from '@/services/reports/report-periods'
import type { ComprehensiveReport } from '@/services/reports/reports-service'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ConfidenceNotice } from './confidence-notice'
import { MIN_TREND_POINTS, type TrendClass, type TrendMetric } from './trend-metrics'
import { analyzeTrend } from './trend-metrics-cache'
import { ForecastPanel, SeasonalityPanel, TrendPanel } from './trend-panels'

/**
 * The values double as TrendMetric names, which is why the list is constant: a chosen value can
 * then be set as state without a cast.
 */
const METRICS = [
  { value: 'revenue', label: 'Revenue' },
  { value: 'transactions', label: 'Transactions' },
  { value: 'customers', label: 'Customers' },
] as const

const SUB_TABS = [
  { value: 'trend', label: 'Trend Analysis' },
  { value: 'seasonality', label: 'Seasonality' },
  { value: 'forecast', label: 'Forecast' },
]

/**
 * The Record type demands an entry for each TrendClass, so a new class fails to compile until it
 * has a label and a colour here.
 */
const TREND_CLASSES: Record<TrendClass, { label: string; ink: string }> = {
  strong_up: { label: 'Strong Up', ink: 'text-success-ink' },
  moderate_up: { label: 'Moderate Up', ink: 'text-[#15803d]' },
  stable: { label: 'Stable', ink: 'text-[#a16207]' },
  moderate_down: { label: 'Moderate Down', ink: 'text-[#c2410c]' },
  strong_down: { label: 'Strong Down', ink: 'text-danger-ink' },
}

interface TrendAnalysisViewProps {
  report: ComprehensiveReport
  period: ReportPeriod
}

/**
 * Expects a report with at least MIN_TREND_POINTS days, which the view below checks before
 * rendering it.
 */
function TrendAnalysis({ report, period }: TrendAnalysisViewProps) {
  const { storeName } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const metricId = useId()
  const [metric, setMetric] = useState<TrendMetric>('revenue')
  // A plain string, unlike the metric, because it only has to match the panel values below.
  const [subTab, setSubTab] = useState('trend')
  // Memoised because analyzeTrend serialises all its inputs and reads local storage on each call.
  // Switching the sub-tab changes none of the dependencies and so skips that work, while a new
  // report, metric or period runs it again.
  const { series, metrics } = useMemo(() => {
    const { totalRevenue, totalTransactions, revenueGrowth } = report.salesOverview
    // These totals do not enter the calculation, which works on the daily rows. They are part of
    // the text that identifies a cached result, so a change in them makes the metrics be worked
    // out anew.
    const data = {
      revenue: totalRevenue,
      transactions: totalTransactions,
      customers: report.topCustomers.length,
      growth: { revenue: revenueGrowth, transactions: 0, customers: 0 },
    }
    return analyzeTrend({ data, selectedMetric: metric, dateRange: period, dailyTrends: report.dailyTrends })
  }, [report, metric, period])

  // Only revenue is money; transactions and customers are counts and get plain digit grouping. The
  // panels receive this function so that their numbers match the cards.
  const format = (value: number) => (metric === 'revenue' ? formatPrice(value) : value.toLocaleString())
  const trend = TREND_CLASSES[metrics.overallTrend]
  // The select hands back a value that is looked up in METRICS, which narrows it to a TrendMetric;
  // an unknown value leaves the current metric in place. The length of the series is what the
  // confidence notice counts as days.
  return (
    <>
      <div className="flex items-center gap-2 text-sm">
        <label htmlFor={metricId} className="text-ink-soft">
          Analyze:
        </label>
        <Select
          id={metricId}
          className="w-44"
          options={METRICS}
          value={metric}
          onValueChange={(chosen) =>
            setMetric(METRICS.find(({ value }) => value === chosen)?.value ?? metric)
          }
        />
      </div>
      <StatGrid>
        <StatCard
          label="Overall Trend"
          value={<span className={trend.ink}>{trend.label}</span>}
          detail={`Strength: ${metrics.trendStrength}%`}
        />
        <StatCard
          label="Next Period Forecast"
          value={format(metrics.nextPeriodPrediction)}
          detail={`Confidence: ${metrics.confidence}%`}
        />
        <StatCard
          label="Seasonality"
          value={metrics.seasonalityDetected ? 'Detected' : 'Not Detected'}
          detail={`${metrics.seasonalPattern.length} months analyzed`}
        />
        <StatCard label="Anomalies" value={metrics.anomalies.length} detail="Detected in period" />
      </StatGrid>
      <Tabs label="Analysis" items={SUB_TABS} value={subTab} onValueChange={setSubTab}>
        <TabPanel value="trend" className="flex flex-col gap-4">
          <TrendPanel metrics={metrics} format={format} series={series} isMoney={metric === 'revenue'} />
        </TabPanel>
        <TabPanel value="seasonality">
          <SeasonalityPanel metrics={metrics} format={format} />
        </TabPanel>
        <TabPanel value="forecast">
          <ForecastPanel metrics={metrics} format={format} />
        </TabPanel>
      </Tabs>
      <Notice>
        <strong>Store-Specific Analysis:</strong> All metrics are filtered for{' '}
        {storeName || 'the current store'} only. Data is cached for 6 hours to ensure consistency. Click
        "Refresh" to recalculate with latest data.
      </Notice>
      <ConfidenceNotice metrics={metrics} days={series.length} />
    </>
  )
}

/** Trend, seasonality and forecast of the report that the page has loaded; it runs no query of its own. */
export function TrendAnalysisView({ report, period }: TrendAnalysisViewProps) {
  const { storeName } = useCurrentStore()
  // Counts the rows of the daily trend, not the calendar days in the period.
  const days = report.dailyTrends.length
  // The three cases exclude each other: no days, too few days, and enough. Keeping the analysis in
  // a component of its own means that its hooks, and with them the calculation and the cache,
  // don't run for the first two. Its state is also lost if a later report falls below the minimum.
  return (
    <div className="flex flex-col gap-4">
      <header>
        <h2 className="font-semibold text-base">Trend Analysis & Seasonality</h2>
        <p className="text-ink-soft text-sm">
          {storeName && (
            <>
              <strong>{storeName}</strong> -{' '}
            </>
          )}
          Advanced insights into performance patterns and forecasting
        </p>
      </header>
      {days === 0 && (
        <EmptyState
          icon={<ChartLine />}
          title="No Transaction Data Available"
          description={`There are no transactions recorded for ${storeName || 'this store'} in the selected period. Start making sales to see trend analysis and forecasting.`}
        />
      )}
      {days > 0 && days < MIN_TREND_POINTS && (
        <EmptyState
          icon={<ChartLine />}
          title="Insufficient Data for Analysis"
          description={`${storeName || 'This store'} has only ${formatCount(days, 'day')} of transaction data. At least 3 days of sales data are required for meaningful trend analysis and forecasting. Continue making sales to unlock trend insights!`}
        />
      )}
      {days >= MIN_TREND_POINTS && <TrendAnalysis report={report} period={period} />}
    </div>
  )
}
