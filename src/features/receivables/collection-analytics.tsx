/*
 * Charts a summary of collections either by status or by month, with four key figures below that
 * stay the same in both views. The amounts arrive already totalled; the component only turns them
 * into chart rows, shares and a collection rate. Rows in the status view also carry a link to the
 * collections list filtered by that status.
 */
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import type { CollectionSummary } from '@/services/receivables/receivables-service'
import { useChartLinks } from '@/shared/lists/use-chart-links'
import { Chart } from '@/ui/chart'
import { RadioGroup } from '@/ui/radio-group'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { useMediaQuery } from '@/ui/use-media-query'

const BLUE = '#3B82F6'
/**
 * Sets both the order and the colours of the status view. A status that isn't listed here, such as
 * `written_off`, appears in neither chart and doesn't count towards the percentages.
 */
const STATUS_SERIES = [
  { status: 'pending', name: 'Pending', colour: '#FBBF24' },
  { status: 'partial', name: 'Partial', colour: BLUE },
  { status: 'paid', name: 'Paid', colour: '#10B981' },
  { status: 'overdue', name: 'Overdue', colour: '#EF4444' },
  { status: 'cancelled', name: 'Cancelled', colour: '#9CA3AF' },
] as const

/**
 * A date such as 2026-01-01 is parsed as midnight UTC. Formatting in UTC keeps it in January; in a
 * time zone west of that it would come out as December.
 */
const monthNames = new Intl.DateTimeFormat(undefined, { month: 'short', timeZone: 'UTC' })
/** "2026-01" as "Jan 2026". */
const monthName = (month: string) => `${monthNames.format(new Date(`${month}-01`))} ${month.slice(0, 4)}`

export function CollectionAnalytics({ summary }: { summary: CollectionSummary }) {
  const { formatPrice } = useCurrency()
  const isNarrow = useMediaQuery('(max-width: 639px)')
  const links = useChartLinks()
  const [view, setView] = useState('status')

  // Statuses with a zero amount are dropped, so they take up no slice, bar or legend entry.
  const statuses = STATUS_SERIES.map((one) => ({
    ...one,
    amount: summary.by_status[one.status],
    to: `/collections?status=${one.status}`,
  })).filter(({ amount }) => amount !== 0)
  // The sum of the shown statuses, not the summary's own total. With 300 pending and 100 paid it
  // is 400, so the donut is labelled 75% and 25%. When no status is left there are no rows either,
  // and nothing is divided by zero.
  const whole = statuses.reduce((sum, { amount }) => sum + amount, 0)
  const chartProps = { category: 'name', format: formatPrice, empty: 'No collections to show' }
  const byStatus = { ...chartProps, links, colourKey: 'colour', series: [{ key: 'amount', label: 'Amount' }] }
  // Collecting 250 of 1,000 gives `25.0`. Without a positive total the rate is a plain 0, which
  // avoids dividing by zero.
  const rate = summary.amount > 0 ? ((summary.collected / summary.amount) * 100).toFixed(1) : 0

  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className="font-semibold text-base">Collection Analytics</h2>
        <RadioGroup
          aria-label="View"
          look="segments"
          value={view}
          onValueChange={setView}
          options={[
            { value: 'status', label: isNarrow ? 'Status' : 'By Status' },
            { value: 'monthly', label: isNarrow ? 'Monthly' : 'Monthly Trend' },
          ]}
        />
      </div>
      {view === 'status' ? (
        <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
          <Chart
            {...byStatus}
            title="Collection Status Distribution"
            kind="donut"
            rows={statuses.map((one) => ({
              ...one,
              name: `${one.name}: ${Math.round((one.amount / whole) * 100)}%`,
            }))}
          />
          <Chart {...byStatus} title="Collection Status Amounts" rows={statuses} />
        </div>
      ) : (
        <Chart
          {...chartProps}
          title="Monthly Collection Trend"
          rows={summary.by_month.map(({ month, amount }) => ({ name: monthName(month), amount }))}
          series={[{ key: 'amount', label: 'Collection Amount', colour: BLUE }]}
        />
      )}
      <h3 className="font-medium">Collection Summary</h3>
      <StatGrid>
        <StatCard label="Total Collections" value={summary.count.toLocaleString()} />
        <StatCard label="Total Amount" value={formatPrice(summary.amount)} />
        <StatCard label="Total Collected" value={formatPrice(summary.collected)} />
        <StatCard label="Collection Rate" value={`${rate}%`} />
      </StatGrid>
    </div>
  )
}
