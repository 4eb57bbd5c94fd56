/*
 * Draws trend metrics as three panels: the chart with its anomalies, the months of the year, and
 * the forecast with advice. Nothing is fetched or stored here; each panel is worked out from its
 * props on every render. The numbers arrive already rounded and classed, and the caller's `format`
 * turns them into text. The advice comes from a table of conditions that are tested against the
 * same metrics.
 */
import { formatDayOfMonth, formatStoreDate } from '@/foundation/locale/dates'
import { Card } from '@/ui/card'
import { Chart } from '@/ui/chart'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { Progress } from '@/ui/progress'
import type { TrendMetrics, TrendSeriesPoint } from './trend-metrics'

/**
 * The same `format` is applied to actual, expected, average and predicted values, so it has to
 * suit the metric that the series was built from.
 */
interface PanelProps {
  metrics: TrendMetrics
  format: (value: number) => string
}

/**
 * Indexed by the `month` of a seasonal pattern, which counts from 0 as getUTCMonth does, so
 * January must stay first.
 */
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** Only whole thousands are shortened: rounded, neighbouring ticks would read the same. */
const thousands = (value: number) =>
  value >= 1000 && value % 1000 === 0 ? `${value / 1000}K` : String(value)

/**
 * The chart takes its lines from `series`, the list from `metrics`, so both must come from the
 * same days. `isMoney` affects nothing but the value labels: 2000 becomes 2K for money and stays
 * 2000 for a count, while `format` is passed on separately.
 */
export function TrendPanel({
  metrics,
  format,
  series,
  isMoney,
}: PanelProps & { series: TrendSeriesPoint[]; isMoney: boolean }) {
  // The keys `value` and `trend` and the category `date` name fields of TrendSeriesPoint as plain
  // strings, so a renamed field has to be changed here too. The anomalies use their date as React
  // key, which needs one point per day.
  return (
    <>
      <Chart
        title="Trend Visualization"
        description={`${series.length} data points analyzed`}
        kind="line"
        height={300}
        rows={series}
        category="date"
        series={[
          { key: 'value', label: 'Actual', legend: 'Actual Data', colour: '#3b82f6' },
          { key: 'trend', label: 'Expected (Trend)', colour: 'var(--mv-warning)', dashed: true },
        ]}
        format={format}
        labels={{ category: formatDayOfMonth, heading: formatStoreDate, value: isMoney ? thousands : String }}
      />
      <Card title="Recent Anomalies">
        {metrics.anomalies.length === 0 ? (
          <EmptyState
            title="No significant anomalies detected"
            description="Performance is within expected range"
            className="py-4"
          />
        ) : (
          <ul className="-my-2 divide-y divide-line-soft text-sm tabular-nums">
            {metrics.anomalies.map(({ date, value, expected, deviation }) => (
              <li key={date} className="flex items-center justify-between gap-4 py-2">
                <div>
                  <p className="font-medium">{formatStoreDate(date)}</p>
                  <p className="text-ink-soft">{`Actual: ${format(value)} · Expected: ${format(expected)}`}</p>
                </div>
                <p className="shrink-0 font-medium text-warning-ink">{`+${deviation}% deviation`}</p>
              </li>
            ))}
          </ul>
        )}
      </Card>
    </>
  )
}

/**
 * These limits repeat those by which findSeasons words its descriptions. Change them together, or
 * a month could be called Peak Season in a neutral tint. With an average of 130 against 100
 * overall, the index is 1.3 and the tint is that of success; exactly 1.1 or 0.9 is still neutral.
 */
function seasonLook(index: number) {
  if (index > 1.1) return { marker: '📈', tint: 'bg-success-surface' }
  return index < 0.9 ? { marker: '📉', tint: 'bg-danger-surface' } : { marker: '➖', tint: 'bg-canvas' }
}

export function SeasonalityPanel({ metrics: { seasonalityDetected, seasonalPattern }, format }: PanelProps) {
  // The list is empty for a series too short to measure, and Math.max of nothing is -Infinity.
  // That never shows, because such metrics also have `seasonalityDetected` false and the insights
  // are not rendered.
  const indexes = seasonalPattern.map(({ seasonalityIndex }) => seasonalityIndex)
  return (
    <Card title="Seasonal Patterns">
      {seasonalityDetected ? (
        <>
          <ul className="grid grid-cols-2 gap-2 text-center text-sm tabular-nums sm:grid-cols-4 xl:grid-cols-6">
            {seasonalPattern.map(({ month, averageValue, seasonalityIndex, description }) => {
              // The look follows from the index, the wording from `description`. The marker is
              // hidden from screen readers, which get the same message from that wording.
              const { marker, tint } = seasonLook(seasonalityIndex)
              return (
                <li key={month} className={cn('flex flex-col items-center gap-1 rounded-lg p-3', tint)}>
                  <span aria-hidden="true">{marker}</span>
                  <span className="font-medium">{MONTHS[month]}</span>
                  <span className="font-semibold">{format(averageValue)}</span>
                  <span className="text-ink-soft text-xs">{description}</span>
                  <span className="rounded-md bg-surface px-1.5 text-xs">{`${seasonalityIndex.toFixed(2)}x`}</span>
                </li>
              )
            })}
          </ul>
          <h3 className="mt-5 mb-2 font-medium text-sm">Seasonality Insights</h3>
          <ul className="flex list-disc flex-col gap-1 pl-4 text-ink-soft text-sm">
            <li>{`Peak months show ${Math.max(...indexes).toFixed(1)}x average performance`}</li>
            <li>{`Low months show ${Math.min(...indexes).toFixed(1)}x average performance`}</li>
            <li>Consider adjusting inventory, staffing, and marketing based on these seasonal patterns</li>
            <li>Plan promotions during low seasons to boost performance</li>
          </ul>
        </>
      ) : (
        <EmptyState
          title="No Significant Seasonal Patterns Detected"
          description="Performance appears consistent throughout the year"
        />
      )}
    </Card>
  )
}

/** Below this confidence a trend is no ground for advice. */
const CLEAR_PERCENT = 60

/**
 * Exactly one of the entries on growth, decline, an unclear trend and stability applies to any
 * metrics, so the list of advice is never empty. Those on seasons and volatility are independent
 * and can join it, which makes three at most. The order here is the order on the page, and the
 * titles serve as React keys, so they must differ.
 */
const RECOMMENDATIONS: { applies: (metrics: TrendMetrics) => boolean; title: string; text: string }[] = [
  {
    // The ending covers both strong_up and moderate_up, so a new class name must keep it to be
    // counted as growth. A confidence of exactly 60 is enough.
    applies: ({ overallTrend, confidence }) => overallTrend.endsWith('up') && confidence >= CLEAR_PERCENT,
    title: '📈 Growth Opportunity',
    text: 'Consider scaling operations and marketing efforts to capitalize on the upward trend. This is a good time to invest in inventory and staff.',
  },
  {
    // The same test for the two falling classes. A decline at 59 goes to the unclear entry
    // instead.
    applies: ({ overallTrend, confidence }) => overallTrend.endsWith('down') && confidence >= CLEAR_PERCENT,
    title: '📉 Action Required',
    text: 'Review pricing strategy, marketing effectiveness, and operational efficiency. Consider promotions or product adjustments to address the declining trend.',
  },
  {
    // Takes up what the two entries above refuse. With a fit of 0.2 over 12 days, confidence is 20
    // + 8 = 28, raised to 30, so even a steep slope ends here.
    applies: ({ overallTrend, confidence }) => overallTrend !== 'stable' && confidence < CLEAR_PERCENT,
    title: 'No Clear Trend Yet',
    text: 'The days differ too much to tell a trend. Look again when there are more of them.',
  },
  {
    applies: ({ seasonalityDetected }) => seasonalityDetected,
    title: '📅 Seasonal Planning',
    text: 'Strong seasonal patterns detected. Adjust inventory levels, staffing, and marketing budgets according to peak and off-peak seasons.',
  },
  {
    // The metrics keep no more than five anomalies, so this means three, four or five of them. A
    // limit of 5 or more could never be met.
    applies: ({ anomalies }) => anomalies.length > 2,
    title: '⚠️ Monitor Volatility',
    text: 'Multiple anomalies detected suggest high volatility. Implement better operational controls and review external factors affecting performance.',
  },
  {
    // Confidence is not asked for: a flat series has a fit of 0 and so a low confidence, though
    // nothing about it is unclear.
    applies: ({ overallTrend }) => overallTrend === 'stable',
    title: '➖ Stable Performance',
    text: 'Performance is steady. Consider initiatives to drive growth such as new marketing campaigns, product launches, or service improvements.',
  },
]

/**
 * The prediction is the fitted line one position after the last day, and never below zero.
 * computeTrendMetrics sets confidence and accuracy to the same number, so the figure and the bar
 * agree.
 */
export function ForecastPanel({ metrics, format }: PanelProps) {
  return (
    <div className="grid gap-4 text-sm lg:grid-cols-2">
      <Card title="Forecast Model">
        <dl className="mb-4 grid grid-cols-2 gap-3 [&_dd]:font-semibold [&_dd]:text-lg [&_dd]:tabular-nums [&_dt]:text-ink-soft">
          <div>
            <dt>Next Period</dt>
            <dd>{format(metrics.nextPeriodPrediction)}</dd>
          </div>
          <div>
            <dt>Confidence</dt>
            <dd>{metrics.confidence}%</dd>
          </div>
        </dl>
        <Progress label="Forecast Accuracy" value={metrics.forecastAccuracy} />
        <p className="mt-1.5 text-ink-faint text-xs">
          {metrics.forecastAccuracy}% accuracy based on historical data
        </p>
        <p className="mt-4 text-ink-soft">
          <strong>Note:</strong> Forecasts are based on historical trends and may not account for external
          factors like market changes, seasonality, or promotional activities.
        </p>
      </Card>
      <Card title="Recommendations">
        <ul className="flex flex-col gap-4">
          {RECOMMENDATIONS.filter(({ applies }) => applies(metrics)).map(({ title, text }) => (
            <li key={title}>
              <h3 className="font-medium">{title}</h3>
              <p className="text-ink-soft">{text}</p>
            </li>
          ))}
        </ul>
      </Card>
    </div>
  )
}
