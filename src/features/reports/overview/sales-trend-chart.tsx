/*
 * Plots one figure per day as a line or as bars, in plain SVG, with its total, average and peak
 * below. The chosen metric picks the field of each row, and everything after that, from the peak
 * to the hints, is worked out afresh on each render. Only the metric and the line or bar choice
 * are kept as state.
 */
import { ChartColumn, ChartLine } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import type { DailyTrendRow } from '@/services/reports/reports-service'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Figure } from '../report-parts'

/**
 * Each `value` is also a field name of `DailyTrendRow`, and `as const` keeps it a literal type, so
 * `day[metric]` is checked by the compiler. The first entry is the fallback.
 */
const METRICS = [
  { value: 'revenue', label: 'Revenue', colour: '#3b82f6' },
  { value: 'transactions', label: 'Transactions', colour: '#10b981' },
  { value: 'avgOrderValue', label: 'Avg Order Value', colour: '#8b5cf6' },
] as const

/**
 * Units of the `viewBox`, not pixels; the SVG scales to its box. The y axis points down, so
 * `HEIGHT` is the baseline, and the grid lines are written out to match it.
 */
const WIDTH = 800
const HEIGHT = 200
/** The height of the peak. */
const RISE = 180

export function SalesTrendChart({ title, data }: { title: string; data: DailyTrendRow[] }) {
  const { formatPrice } = useCurrency()
  const [metric, setMetric] = useState<(typeof METRICS)[number]['value']>('revenue')
  const [isLine, setIsLine] = useState(true)
  // Must come after the hooks, which have to run on every render, and before the sums, which would
  // divide by zero and take the peak of nothing, `-Infinity`.
  if (data.length === 0) {
    return (
      <Card title={title}>
        <EmptyState title="No data available for the selected period" />
      </Card>
    )
  }

  const { label, colour } = METRICS.find(({ value }) => value === metric) ?? METRICS[0]
  // Counts are rounded because the average of a count is rarely whole: 10 sales in 4 days give
  // 2.5, shown as 3.
  const text = (value: number) =>
    metric === 'transactions'
      ? Math.round(value).toLocaleString()
      : formatPrice(value, { decimals: metric === 'revenue' ? 2 : 0 })
  const values = data.map((day) => day[metric])
  const total = values.reduce((sum, value) => sum + value, 0)
  const peak = Math.max(...values)
  const slot = WIDTH / data.length
  // Never wider than its slot, or a year's bars would hide each other.
  const barWidth = 0.8 * slot
  // Points span the full width, so 5 days sit at 0, 200, 400, 600 and 800; a single day goes to
  // the middle, as its gap count would be zero. With a peak of 500, a day of 250 lies at 200 - 90
  // = 110. The floor of 1 under the peak keeps days without sales on the baseline, and negative
  // days are drawn there too, while their hint tells the real value. Bars take only `y` from here
  // and place themselves by `slot`.
  const points = data.map((day, index) => ({
    date: day.date,
    hint: `${formatStoreDate(day.date)}: ${text(day[metric])}`,
    x: data.length === 1 ? WIDTH / 2 : (index / (data.length - 1)) * WIDTH,
    y: HEIGHT - Math.max(0, (day[metric] / Math.max(peak, 1)) * RISE),
  }))

  return (
    <Card
      title={title}
      description={`${label} Trend`}
      actions={
        <>
          <ChoiceSelect label="Metric" options={METRICS} value={metric} onValueChange={setMetric} />
          <IconButton
            label={isLine ? 'Show as bars' : 'Show as a line'}
            icon={isLine ? <ChartColumn /> : <ChartLine />}
            onClick={() => setIsLine(!isLine)}
          />
        </>
      }
    >
      <div className="h-48 overflow-hidden px-1 sm:h-64">
        <svg
          role="img"
          aria-label={`${label} Trend`}
          viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
          className="size-full overflow-visible"
          fill={colour}
        >
          {[200, 150, 100, 50, 0].map((y) => (
            <line key={y} x1={0} x2={WIDTH} y1={y} y2={y} stroke="#f3f4f6" />
          ))}
          {isLine && (
            <polyline
              points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
              fill="none"
              stroke={colour}
              strokeWidth={2}
              strokeLinejoin="round"
            />
          )}
          {points.map(({ date, hint, x, y }, index) =>
            isLine ? (
              <circle key={date} cx={x} cy={y} r={4}>
                <title>{hint}</title>
              </circle>
            ) : (
              <rect key={date} x={index * slot + 0.1 * barWidth} y={y} width={barWidth} height={HEIGHT - y}>
                <title>{hint}</title>
              </rect>
            ),
          )}
        </svg>
      </div>
      <div className="grid grid-cols-2 gap-4 border-line-soft border-t pt-4 sm:grid-cols-3">
        <Figure label={`Total ${label}`} value={text(total)} valueClassName="text-base" />
        <Figure label="Average" value={text(total / data.length)} valueClassName="text-base" />
        <Figure label="Peak" value={text(peak)} valueClassName="text-base" />
      </div>
    </Card>
  )
}
