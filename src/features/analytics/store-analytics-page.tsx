/*
 * Lets the user pick a period and shows the store's analytics for it under a row of tabs. The
 * inputs and the queried period are separate state: `range` and `custom` follow the controls at
 * once, while `chosen` moves only when the choice makes a usable period. One summary query serves
 * the tabs, and `QueryState` hands its result to the panel as `summary`. The acquisition panel
 * takes no props and runs a query of its own.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, ChartLine, Funnel, Globe, Megaphone, MousePointerClick, Newspaper } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getStoreDay } from '@/services/reports/report-periods'
import { useStoreToday } from '@/services/reports/use-store-today'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { DateInput } from '@/ui/date-input'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { Select } from '@/ui/select'
import { TabPanel, Tabs } from '@/ui/tabs'
import { storeAnalyticsQuery } from './analytics-service'
import type { AnalyticsPeriod } from './analytics-summary'
import { PaidAcquisitionPanel } from './paid-acquisition-panel'
import {
  ContentAttributionPanel,
  EngagementPanel,
  FunnelPanel,
  OverviewPanel,
  RevenuePanel,
  TrafficPanel,
} from './summary-panels'

/**
 * Each entry supplies both the tab button and the component rendered under it, so a new tab needs
 * only a new entry whose `Panel` can be given a `summary`.
 */
const ANALYTICS_TABS = [
  { value: 'overview', label: 'Overview', icon: <ChartLine />, Panel: OverviewPanel },
  { value: 'traffic', label: 'Traffic', icon: <Globe />, Panel: TrafficPanel },
  { value: 'engagement', label: 'Engagement', icon: <MousePointerClick />, Panel: EngagementPanel },
  { value: 'content', label: 'Content', icon: <Newspaper />, Panel: ContentAttributionPanel },
  { value: 'acquisition', label: 'Acquisition', icon: <Megaphone />, Panel: PaidAcquisitionPanel },
  { value: 'funnel', label: 'Funnel', icon: <Funnel />, Panel: FunnelPanel },
  { value: 'revenue', label: 'Revenue', icon: <Banknote />, Panel: RevenuePanel },
] as const

/**
 * The values are numbers of days back, kept as strings for the select and converted with `Number`
 * when chosen. Only 'custom' is not a number, so it must be tested for before any conversion.
 */
const ANALYTICS_RANGE_OPTIONS = [
  { value: '0', label: 'Today' },
  { value: '7', label: 'Last 7 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '90', label: 'Last 90 days' },
  { value: 'custom', label: 'Custom range…' },
]

/** The chart has a point for every day, so a mistyped year must not ask for centuries. */
const EARLIEST_DAY = '2000-01-01'

export default function StoreAnalyticsPage() {
  const timeZone = useStoreTimezone()
  const today = useStoreToday()
  // The first day is counted back in the store's time zone, so viewers elsewhere get the same
  // period.
  const lastDays = (daysAgo: number) => ({ from: getStoreDay(timeZone, { daysAgo }), to: today })
  const [tab, setTab] = useTabParam(ANALYTICS_TABS)
  const [range, setRange] = useState('30')
  // Starts with the same days as the default range, so switching to custom first shows a
  // filled-in, valid period.
  const [custom, setCustom] = useState(() => lastDays(30))
  // The range is part of it, so that choosing another one loads afresh even if it covers the same days.
  const [chosen, setChosen] = useState({ ...custom, range })
  // For a preset the days are worked out again on each render and override the stored ones, so the
  // period moves on when `today` does. For 'custom' the spread adds nothing and the stored days
  // stand. The two days also form the panel's key, so a new period remounts it with fresh local
  // state.
  const period = { ...chosen, ...(chosen.range !== 'custom' && lastDays(Number(chosen.range))) }
  const query = useQuery(storeAnalyticsQuery(useStoreId(), period))

  // An incomplete or reversed custom range leaves the last period on screen.
  const chooseCustom = (days: AnalyticsPeriod) => {
    // Stored even when the check below refuses it, so that the date inputs can pass through
    // unfinished values while being edited.
    setCustom(days)
    // Dates written as YYYY-MM-DD sort correctly as plain text. From 2024-05-10 to 2024-05-01
    // fails the middle test, and a cleared field fails as well, because an empty string sorts
    // before any date.
    if (EARLIEST_DAY <= days.from && days.from <= days.to && days.to <= today)
      setChosen({ ...days, range: 'custom' })
  }
  // The select changes at once, whatever happens to the period. Going to 'custom' sends the
  // remembered days through the same check, so days that fail it leave the current period in
  // place.
  const chooseRange = (range: string) => {
    setRange(range)
    if (range === 'custom') chooseCustom(custom)
    else setChosen({ ...lastDays(Number(range)), range })
  }

  return (
    <div className="flex flex-col gap-5">
      <PageHeader
        title="Store Analytics"
        description="Storefront traffic, engagement, conversion, and revenue."
        actions={
          <>
            <Select
              aria-label="Period"
              className="w-44"
              options={ANALYTICS_RANGE_OPTIONS}
              value={range}
              onValueChange={chooseRange}
            />
            {range === 'custom' && (
              <div className="flex items-center gap-2 text-ink-faint">
                <DateInput
                  aria-label="First day"
                  value={custom.from}
                  min={EARLIEST_DAY}
                  max={custom.to || today}
                  onValueChange={(from) => chooseCustom({ ...custom, from })}
                />
                –
                <DateInput
                  aria-label="Last day"
                  value={custom.to}
                  min={custom.from}
                  max={today}
                  onValueChange={(to) => chooseCustom({ ...custom, to })}
                />
              </div>
            )}
          </>
        }
      />
      <Tabs label="Analytics" items={ANALYTICS_TABS} value={tab} onValueChange={setTab}>
        {ANALYTICS_TABS.map(({ value, Panel }) => (
          <TabPanel key={value} value={value} className="flex flex-col gap-4">
            <QueryState
              query={query}
              loading={<PageSkeleton body="both" showHeaderAction={false} />}
              errorTitle="Failed to load analytics"
              isEmpty={!query.data?.sessions && !query.data?.pageviews && !query.data?.orders}
              empty={
                <EmptyState
                  icon={<ChartLine />}
                  title="No analytics yet"
                  description="Your online orders appear here, updated hourly. Visits to the storefront are not recorded."
                />
              }
            >
              {(summary) => <Panel key={`${period.from} ${period.to}`} summary={summary} />}
            </QueryState>
          </TabPanel>
        ))}
      </Tabs>
    </div>
  )
}
