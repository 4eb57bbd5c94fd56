/*
 * Puts the four report tabs under one header with the channel, period, refresh and export
 * controls. The page runs a single query for the comprehensive report, which feeds the overview,
 * the trends and the export dialog. The profit and daily views get only the channel and choose
 * their own dates. Because the query belongs to the page and not to a tab, switching tabs keeps
 * its result, and export works from any tab.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Download, RotateCw } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ReportChannel, ReportPeriod } from '@/services/reports/report-periods'
import { type ComprehensiveReport, comprehensiveReportQuery } from '@/services/reports/reports-service'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ChannelSelect } from '@/shared/reports/channel-select'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { DailyReportsView } from './daily/daily-reports-view'
import { ExportReportModal } from './export/export-report-modal'
import { SalesOverviewView } from './overview/sales-overview-view'
import { ProfitAnalysisView } from './profit/profit-analysis-view'
import { ReportSkeleton } from './report-parts'
import { TrendAnalysisView } from './trends/trend-analysis-view'

/**
 * The labels describe rolling windows, so "month" stands for the last 30 days and not for a
 * calendar month. The values must remain valid ReportPeriod members.
 */
const PERIODS = [
  { value: 'today', label: 'Today' },
  { value: 'yesterday', label: 'Yesterday' },
  { value: 'week', label: 'Last 7 Days' },
  { value: 'month', label: 'Last 30 Days' },
  { value: 'quarter', label: 'Last 90 Days' },
  { value: 'year', label: 'Last 365 Days' },
] as const

/**
 * A value here must match the value of a TabPanel below, and OWN_DATES refers to the same strings.
 */
const TABS = [
  { value: 'overview', label: 'Sales Overview' },
  { value: 'profit', label: 'Profit Analysis' },
  { value: 'daily', label: 'Daily Reports' },
  { value: 'trends', label: 'Trends & Seasonality' },
] as const

/** Tabs whose figures don't follow the page's period: they have dates of their own. */
const OWN_DATES = new Set<string>(['profit', 'daily'])

/**
 * Period and channel live here so that they outlast a tab change. On the profit and daily tabs the
 * period control is hidden but its choice is kept, and the export still uses the report for that
 * period.
 */
export default function ReportsPage() {
  const storeId = useStoreId()
  const timeZone = useStoreTimezone()
  const queryClient = useQueryClient()
  const [tab, setTab] = useTabParam(TABS)
  const [period, setPeriod] = useState<ReportPeriod>('month')
  const [channel, setChannel] = useState<ReportChannel>('both')
  const [isExportOpen, setIsExportOpen] = useState(false)
  // Store, period, channel and time zone all go into the query, so changing one of them asks for a
  // different report.
  const query = useQuery(comprehensiveReportQuery(storeId, { period, channel, timeZone }))
  // After a failed refresh the cached figures would pass for current ones.
  const report = query.isError ? undefined : query.data

  // Passes the cleared report in place of the query's own data, so a failed refresh shows the
  // error text and not the old figures. The render function therefore runs with a loaded report.
  const withReport = (render: (report: ComprehensiveReport) => ReactNode) => (
    <QueryState
      query={{ ...query, data: report }}
      loading={<ReportSkeleton />}
      errorTitle="Error Loading Report"
      errorDescription="Failed to load report data. Please try again."
    >
      {render}
    </QueryState>
  )

  // Refresh invalidates by key prefix, which reaches every cached query whose key begins with this
  // store and "reports", not just the one above. Export stays disabled while there is no report.
  // The daily view has the channel as its key, so choosing another channel mounts it afresh and
  // drops its local state.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Reports & Analytics"
        description={`Last updated: ${formatStoreDateTime(report && query.dataUpdatedAt, timeZone)}`}
        actions={
          <>
            <ChannelSelect value={channel} onValueChange={setChannel} />
            {!OWN_DATES.has(tab) && (
              <ChoiceSelect label="Period" options={PERIODS} value={period} onValueChange={setPeriod} />
            )}
            <IconButton
              label="Refresh reports"
              icon={<RotateCw />}
              busy={query.isFetching}
              onClick={() => void queryClient.invalidateQueries({ queryKey: [storeId, 'reports'] })}
            />
            <Button
              variant="primary"
              icon={<Download />}
              disabled={!report}
              onClick={() => setIsExportOpen(true)}
            >
              <span>
                Export<span className="max-sm:hidden"> Report</span>
              </span>
            </Button>
          </>
        }
      />
      <Tabs label="Reports" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="overview">
          {withReport((report) => (
            <SalesOverviewView report={report} channel={channel} />
          ))}
        </TabPanel>
        <TabPanel value="profit">
          <ProfitAnalysisView channel={channel} />
        </TabPanel>
        <TabPanel value="daily">
          <DailyReportsView key={channel} channel={channel} />
        </TabPanel>
        <TabPanel value="trends">
          {withReport((report) => (
            <TrendAnalysisView report={report} period={period} />
          ))}
        </TabPanel>
      </Tabs>
      <ExportReportModal isOpen={isExportOpen} onClose={() => setIsExportOpen(false)} report={report} />
    </div>
  )
}
