/*
 * Draws the analytics tabs that work from one loaded summary. Each panel puts a grid of stat cards
 * above its tables, charts or lists and fetches no analytics itself. Rates and averages arrive
 * already calculated; the panels add up only the content totals and otherwise format, filter and
 * cap what they receive. The small helpers at the top keep counts, missing rates and chart series
 * alike across the panels.
 */
import { CircleDashed, Monitor, Smartphone, Tablet } from 'lucide-react'
import { formatDayOfMonth } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import { Card } from '@/ui/card'
import { Chart } from '@/ui/chart'
import { EmptyState } from '@/ui/empty-state'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { AnalyticsDimensionTable } from './analytics-dimension-table'
import { formatRatePercent, formatSessionDuration } from './analytics-formats'
import type { AnalyticsDimensionRow, StoreAnalyticsSummary } from './analytics-summary'

/**
 * One shape for all the panels, which lets the page render whichever one belongs to the tab with
 * the same prop.
 */
interface PanelProps {
  summary: StoreAnalyticsSummary
}

/**
 * `key` names the field that the chart reads from each row. It has to exist in the daily rows and
 * in the funnel steps, since both charts use this series.
 */
const SESSIONS = { key: 'sessions', label: 'Sessions', colour: '#3B82F6' }
const ORDERS = { key: 'orders', label: 'Orders', colour: '#16a34a' }

/**
 * Groups digits in the viewer's locale, so 12345 reads "12,345" in US English.
 */
const count = (value: number) => value.toLocaleString()
/** A rate of nothing is unknown, not 0. */
const outOf = (whole: number, text: string) => (whole > 0 ? text : '—')
/**
 * The rate is a share of sessions, so without any the text is "Bounce —". The formatted text is an
 * argument to `outOf` and is built before the check, so the formatter also runs for an empty
 * period.
 */
const bounce = ({ bounceRate, sessions }: StoreAnalyticsSummary) =>
  `Bounce ${outOf(sessions, formatRatePercent(bounceRate))}`

/**
 * A key outside the three known devices gets the dashed circle, so each row has an icon.
 */
function deviceIcon(key: string) {
  if (key === 'mobile') return <Smartphone />
  if (key === 'tablet') return <Tablet />
  return key === 'desktop' ? <Monitor /> : <CircleDashed />
}

/**
 * Each figure is guarded by the count it depends on: conversion and revenue per visitor by
 * sessions, average order value by orders. With 50 sessions and no orders, conversion shows its
 * rate while the average shows a dash.
 */
export function OverviewPanel({ summary }: PanelProps) {
  const { formatPrice } = useCurrency()
  return (
    <>
      <StatGrid>
        <StatCard
          label="Sessions"
          value={count(summary.sessions)}
          detail={`${count(summary.visitors)} visitors`}
        />
        <StatCard
          label="Conversion rate"
          value={outOf(summary.sessions, formatRatePercent(summary.conversionRate))}
          detail={`${count(summary.orders)} orders`}
        />
        <StatCard
          label="Revenue"
          value={formatPrice(summary.revenue)}
          detail={`AOV ${outOf(summary.orders, formatPrice(summary.avgOrderValue))}`}
        />
        <StatCard
          label="Revenue / visitor"
          value={outOf(summary.sessions, formatPrice(summary.revenuePerVisitor))}
          detail={bounce(summary)}
        />
      </StatGrid>
      <Chart
        title={`Sessions & revenue (${summary.periodDays} days)`}
        kind="line"
        smooth
        height={300}
        rows={summary.daily}
        category="day"
        series={[SESSIONS, ORDERS]}
        labels={{ category: formatDayOfMonth, heading: formatDayOfMonth }}
      />
    </>
  )
}

/**
 * `pagesPerSession` must be a number even when there are no sessions, because `toFixed` runs
 * before `outOf` decides on the dash. A value of 3.456 shows as "3.46".
 */
export function TrafficPanel({ summary }: PanelProps) {
  // Spread into the five tables that count sessions, so their heading and value stay in step.
  // Landing pages count pageviews instead and pass their own pair.
  const bySessions = { valueLabel: 'Sessions', value: (row: AnalyticsDimensionRow) => count(row.sessions) }
  return (
    <>
      <StatGrid>
        <StatCard label="Sessions" value={count(summary.sessions)} />
        <StatCard
          label="New visitors"
          value={count(summary.newVisitors)}
          detail={`${count(summary.returningVisitors)} returning`}
        />
        <StatCard
          label="Pages / session"
          value={outOf(summary.sessions, summary.pagesPerSession.toFixed(2))}
          detail={bounce(summary)}
        />
        <StatCard label="Avg. session" value={formatSessionDuration(summary.avgSessionDurationSec)} />
      </StatGrid>
      <div className="grid gap-4 lg:grid-cols-2">
        <AnalyticsDimensionTable title="Traffic sources" rows={summary.sources} {...bySessions} />
        <AnalyticsDimensionTable title="Devices" rows={summary.devices} icon={deviceIcon} {...bySessions} />
        <AnalyticsDimensionTable title="Countries" rows={summary.countries} {...bySessions} />
        <AnalyticsDimensionTable title="Cities" rows={summary.cities} {...bySessions} />
        <AnalyticsDimensionTable title="Top exit pages" rows={summary.exitPages} {...bySessions} />
        <AnalyticsDimensionTable
          title="Top landing pages"
          rows={summary.landingPages}
          valueLabel="Pageviews"
          value={(row) => count(row.pageviews)}
        />
      </div>
    </>
  )
}

/**
 * A product row carries its views in `events`, which is why the table reads that counter and not
 * `pageviews`.
 */
export function EngagementPanel({ summary }: PanelProps) {
  return (
    <>
      <StatGrid className="lg:grid-cols-2">
        <StatCard label="View → cart rate" value={formatRatePercent(summary.viewToCartRate)} />
        <StatCard
          label="Pages / session"
          value={outOf(summary.sessions, summary.pagesPerSession.toFixed(2))}
        />
      </StatGrid>
      <AnalyticsDimensionTable
        title="Most viewed products"
        rows={summary.topProducts}
        valueLabel="Views"
        value={(row) => count(row.events)}
      />
    </>
  )
}

/**
 * Content rows use the general counters in their own way: `events` are views of the piece and
 * `pageviews` are clicks through to a product. The cards total all the rows, while each table
 * lists one content type, so a further type needs its own `table` call to be listed.
 */
export function ContentAttributionPanel({ summary: { topContent } }: PanelProps) {
  const { formatPrice } = useCurrency()
  // Adds one counter over all the content rows, starting from 0 so that an empty list gives 0. The
  // union limits callers to the counters shown here.
  const sum = (counter: 'events' | 'pageviews' | 'orders' | 'revenue') =>
    topContent.reduce((total, row) => total + row[counter], 0)
  // `contentType` must equal the value stored in the rows exactly; `name` is only the wording of
  // the title.
  const table = (name: string, contentType: string) => (
    <AnalyticsDimensionTable
      title={`${name} — views → clicks → orders → revenue`}
      rows={topContent.filter((row) => row.contentType === contentType)}
      valueLabel="Funnel"
      value={(row) =>
        `${count(row.events)} views · ${count(row.pageviews)} clicks · ${count(row.orders)} orders · ${formatPrice(row.revenue)}`
      }
    />
  )
  return (
    <>
      <StatGrid>
        <StatCard
          label="Content views"
          value={count(sum('events'))}
          detail={formatCount(topContent.length, 'piece')}
        />
        <StatCard label="Product clicks" value={count(sum('pageviews'))} detail="from content → product" />
        <StatCard label="Attributed orders" value={count(sum('orders'))} detail="orders from content" />
        <StatCard
          label="Attributed revenue"
          value={formatPrice(sum('revenue'))}
          detail="revenue driven by content"
        />
      </StatGrid>
      {topContent.length === 0 ? (
        <Card>
          <EmptyState
            title="No content activity yet"
            description="Views, product clicks, and the orders your blog posts and shoppable lookbooks drive appear here once shoppers start engaging with them."
          />
        </Card>
      ) : (
        <>
          {table('Blog posts', 'post')}
          {table('Lookbooks', 'lookbook')}
        </>
      )}
    </>
  )
}

/**
 * The steps are drawn in the order given, and that order carries meaning: the first has no step
 * before it and so no percentage, and the last stands for orders. `step` is also the list key, so
 * the names must be unique.
 */
export function FunnelPanel({ summary }: PanelProps) {
  // The last step is taken as the sessions that ordered, with 0 for an empty funnel. The cap keeps
  // the card from claiming more than the total: a last step of 12 against 10 sessions reads "10 of
  // 10 sessions ordered".
  const orderSessions = Math.min(summary.funnel.at(-1)?.sessions ?? 0, summary.sessions)
  return (
    <>
      <StatGrid className="lg:grid-cols-3">
        <StatCard
          label="Conversion rate"
          value={outOf(summary.sessions, formatRatePercent(summary.conversionRate))}
          detail={`${count(orderSessions)} of ${count(summary.sessions)} sessions ordered`}
        />
        <StatCard
          label="Cart abandonment"
          value={formatRatePercent(summary.cartAbandonmentRate)}
          detail="carts without an order"
        />
        <StatCard
          label="Checkout abandonment"
          value={formatRatePercent(summary.checkoutAbandonmentRate)}
          detail="checkouts without an order"
        />
      </StatGrid>
      <Chart
        title="Conversion funnel"
        kind="horizontal-bar"
        height={280}
        rows={summary.funnel}
        category="step"
        series={[SESSIONS]}
      />
      <Card>
        <dl className="flex flex-col gap-2 text-sm">
          {summary.funnel.map(({ step, sessions, rateFromPrev }, index) => (
            <div key={step} className="flex justify-between gap-4">
              <dt className="text-ink-soft">{step}</dt>
              <dd className="font-medium tabular-nums">
                {count(sessions)}
                {index > 0 && (
                  <span className="font-normal text-ink-faint">{` (${formatRatePercent(rateFromPrev)} of prev)`}</span>
                )}
              </dd>
            </div>
          ))}
        </dl>
      </Card>
    </>
  )
}

/**
 * Net revenue and refunds are both read from the summary; nothing is subtracted here, so the two
 * cards agree only as far as the summary's own figures do.
 */
export function RevenuePanel({ summary }: PanelProps) {
  const { formatPrice } = useCurrency()
  // Leaves out rows without revenue, even those that have orders. If none remain, the table still
  // appears and receives an empty list. The traffic-source table above is not filtered in this
  // way.
  const offers = (title: string, rows: AnalyticsDimensionRow[]) => (
    <AnalyticsDimensionTable
      title={title}
      rows={rows.filter((row) => row.revenue > 0)}
      valueLabel="Revenue"
      value={(row) => `${formatPrice(row.revenue)} · ${count(row.orders)} orders`}
    />
  )
  return (
    <>
      <StatGrid>
        <StatCard
          label="Gross revenue"
          value={formatPrice(summary.revenue)}
          detail={`${count(summary.orders)} orders`}
        />
        <StatCard
          label="Net revenue"
          value={formatPrice(summary.netRevenue)}
          detail={`after ${formatPrice(summary.refunds)} refunds`}
        />
        <StatCard
          label="Avg. order value"
          value={outOf(summary.orders, formatPrice(summary.avgOrderValue))}
          detail={`${count(summary.units)} units`}
        />
        <StatCard
          label="Revenue / visitor"
          value={outOf(summary.sessions, formatPrice(summary.revenuePerVisitor))}
        />
      </StatGrid>
      <AnalyticsDimensionTable
        title="Revenue by traffic source"
        rows={summary.revenueBySource}
        valueLabel="Revenue"
        value={(row) => formatPrice(row.revenue)}
      />
      <div className="grid gap-4 lg:grid-cols-2">
        {offers('Revenue by promotion', summary.topPromotions)}
        {offers('Revenue by dynamic-pricing rule', summary.topPricingRules)}
      </div>
    </>
  )
}
