/*
 * Shows how a store's score moved over a chosen period: four summary figures, a line chart and the
 * latest changes. The card holds the period and passes the history through `getScoreTrend` on each
 * render; the chart holds only which point is open. When no calculation falls within the period,
 * an empty state replaces all of it except the period selector. Dates are formatted in the store's
 * time zone.
 */
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Select } from '@/ui/select'
import { SidewaysScroller } from '@/ui/sideways-scroller'
import type { CreditScoreCalculation } from './health-service'
import {
  changeColour,
  getScoreTrend,
  placeScoreTooltip,
  SCORE_TOOLTIP_HEIGHT,
  SCORE_TOOLTIP_WIDTH,
  type ScoreTrend,
  TREND_CHART,
} from './score-trend'

/**
 * The values are strings for the selector and become numbers of months just before the
 * calculation. The initial period of the card has to be one of them.
 */
const PERIODS = [
  { value: '3', label: 'Last 3 Months' },
  { value: '6', label: 'Last 6 Months' },
  { value: '12', label: 'Last 12 Months' },
]

/**
 * Zero counts as a gain here and reads "+0", while its dot in the list is grey. Negative numbers
 * bring their own minus sign, so only the plus is added.
 */
function Change({ points, unit = '' }: { points: number; unit?: string }) {
  return (
    <span className={points >= 0 ? 'text-success-ink' : 'text-danger-ink'}>
      {`${points >= 0 ? '+' : ''}${points}${unit}`}
    </span>
  )
}

function TrendChart({ points }: Pick<ScoreTrend, 'points'>) {
  const timeZone = useStoreTimezone()
  // The open point is remembered by its date, not its position, because positions shift when the
  // period changes. Dates are also the React keys, so no two points may share one.
  const [openDate, setOpenDate] = useState<string | null>(null)
  const { width, height, margin, plotWidth, plotHeight } = TREND_CHART
  // When a new period leaves out the open date, nothing is found and the tooltip goes away. The
  // date stays in state, so the tooltip returns if a longer period brings the point back while the
  // chart is still mounted.
  const open = points.find(({ date }) => date === openDate)
  const tooltip = open && placeScoreTooltip(open.x, open.y, width, height)
  // The drawing is hidden from assistive technology; the buttons laid over it carry the score and
  // date as their label and take the clicks. They are placed in per cent, x = 200 of 400 giving
  // 50%, so they stay on their circles while the SVG scales with its container. The tooltip comes
  // last in the SVG because later shapes are painted on top.
  return (
    <SidewaysScroller>
      <div className="relative min-w-[400px]">
        <svg viewBox={`0 0 ${width} ${height}`} aria-hidden="true" className="w-full">
          {[0, 0.25, 0.5, 0.75, 1].map((share) => (
            <path key={share} d={`M${margin} ${margin + share * plotHeight}h${plotWidth}`} stroke="#f3f4f6" />
          ))}
          <polyline
            points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
            fill="none"
            stroke="#3b82f6"
            strokeWidth={2}
            strokeLinejoin="round"
          />
          {points.map(({ date, x, y, change }) => (
            <circle
              key={date}
              cx={x}
              cy={y}
              r={4}
              fill={changeColour(change)}
              stroke="white"
              strokeWidth={2}
            />
          ))}
          {open && tooltip && (
            <g transform={`translate(${tooltip.x} ${tooltip.y})`} fill="white" textAnchor="middle">
              <rect
                width={SCORE_TOOLTIP_WIDTH}
                height={SCORE_TOOLTIP_HEIGHT}
                rx={4}
                fill="black"
                opacity={0.8}
              />
              <text x={SCORE_TOOLTIP_WIDTH / 2} y={14} fontSize={12} fontWeight="bold">
                {open.score}
              </text>
              <text x={SCORE_TOOLTIP_WIDTH / 2} y={26} fontSize={10}>
                {formatStoreDate(open.date, timeZone)}
              </text>
            </g>
          )}
        </svg>
        {points.map(({ date, score, x, y }) => (
          <button
            key={date}
            type="button"
            aria-label={`${score} on ${formatStoreDate(date, timeZone)}`}
            aria-pressed={date === openDate}
            className="focus-ring -translate-1/2 absolute size-7 rounded-full"
            style={{ left: `${(x / width) * 100}%`, top: `${(y / height) * 100}%` }}
            onClick={() => setOpenDate(date === openDate ? null : date)}
          />
        ))}
      </div>
    </SidewaysScroller>
  )
}

export function ScoreTrendsCard({ history }: { history: CreditScoreCalculation[] }) {
  const timeZone = useStoreTimezone()
  // Kept as a string because that is what the selector's options hold.
  const [months, setMonths] = useState('6')
  const trend = getScoreTrend(history, Number(months))
  // The points run oldest first, so the list of changes takes the last five and turns them round:
  // of seven points it shows the 7th down to the 3rd. `slice` makes a copy, which keeps `reverse`
  // from disturbing the order that the chart draws.
  return (
    <Card
      title="Historical Trends"
      actions={
        <Select aria-label="Period" size="sm" options={PERIODS} value={months} onValueChange={setMonths} />
      }
    >
      {trend ? (
        <div className="flex flex-col gap-4">
          <dl className="grid grid-cols-2 gap-3 sm:grid-cols-4">
            {Object.entries({
              'Lowest Score': trend.lowest,
              'Highest Score': trend.highest,
              'Total Change': <Change points={trend.totalChange} />,
              'Avg Change': <Change points={trend.averageChange} />,
            }).map(([label, value]) => (
              <div key={label}>
                <dt className="text-ink-soft text-xs">{label}</dt>
                <dd className="font-semibold text-lg tabular-nums">{value}</dd>
              </div>
            ))}
          </dl>
          <TrendChart points={trend.points} />
          <h3 className="font-medium text-sm">Recent Score Changes</h3>
          <ul className="flex flex-col gap-2 text-sm tabular-nums">
            {trend.points
              .slice(-5)
              .reverse()
              .map(({ date, change }) => (
                <li key={date} className="flex items-center gap-2">
                  <span className="size-2 rounded-full" style={{ background: changeColour(change) }} />
                  <span className="flex-1 text-ink-soft">{formatStoreDate(date, timeZone)}</span>
                  <Change points={change} unit=" pts" />
                </li>
              ))}
          </ul>
        </div>
      ) : (
        <EmptyState
          title="No Data Available"
          description="No score history found for the selected time period."
        />
      )}
    </Card>
  )
}
