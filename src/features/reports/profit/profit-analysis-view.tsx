/*
 * Loads the profit analysis for a period and channel, shows it, and saves it as PDF or CSV. The
 * dates live in two states: `fields` is what the user is typing, `appliedPeriod` is what the query
 * uses, so typing loads nothing until `load` copies one to the other. The loaded analysis feeds
 * the panels and both downloads alike, so a file is made from the figures on the page, not from a
 * new request. A change of `channel` reaches the query at once, without the button.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { FileSpreadsheet, FileText, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import {
  type ProfitAnalysis,
  type ProfitDateRange,
  profitAnalysisQuery,
} from '@/services/reports/profit-service'
import type { ReportChannel } from '@/services/reports/report-periods'
import { MissingPostings } from '@/shared/reports/missing-postings'
import { csvFile } from '@/shared/reports/report-files'
import { useReportContext } from '@/shared/reports/use-report-context'
import { Button, buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { DateInput } from '@/ui/date-input'
import { Field } from '@/ui/field'
import { LoadingState } from '@/ui/loading-state'
import { Notice } from '@/ui/notice'
import { ProductProfit } from './product-profit'
import { buildProfitAnalysisCsv, buildProfitAnalysisPdf } from './profit-report'
import { BottomLine, ProfitSummary } from './profit-summary'
import { ReturnsAnalysis } from './returns-analysis'

/**
 * An empty string means no limit on that side. It is the starting value of both states and what
 * Clear goes back to.
 */
const ALL_TIME: ProfitDateRange = { startDate: '', endDate: '' }

/** What the figures below it cover. */
function periodText({ startDate, endDate }: ProfitDateRange): string {
  // The order of the checks matters: after the first two, the end date is known to be set, so only
  // the start is still open. A start alone gives `Since`, an end alone `Up to`, both a range.
  if (!startDate && !endDate) return 'All time'
  if (!endDate) return `Since ${formatStoreDate(startDate)}`
  return startDate
    ? `${formatStoreDate(startDate)} – ${formatStoreDate(endDate)}`
    : `Up to ${formatStoreDate(endDate)}`
}

export function ProfitAnalysisView({ channel }: { channel: ReportChannel }) {
  const context = useReportContext()
  const { mayOpen } = usePermissions()
  const [fields, setFields] = useState(ALL_TIME)
  const [appliedPeriod, setAppliedPeriod] = useState(ALL_TIME)
  // The previous figures stay in `data` while another period or channel loads, so the page doesn't
  // collapse to the loading line on each change.
  const { data, isError, isFetching, refetch } = useQuery({
    ...profitAnalysisQuery(useStoreId(), { ...appliedPeriod, channel }),
    placeholderData: keepPreviousData,
  })
  // Dates are compared as text, which is right only while they are written year first with padded
  // parts. The check for an empty end is needed because an empty string sorts before every date,
  // so a start alone would count as reversed. An empty start needs no such check, as nothing sorts
  // before it. Equal dates are allowed and mean a single day.
  const isReversed = fields.endDate !== '' && fields.endDate < fields.startDate

  // Used by Refresh, Apply Filter and Clear. It takes the range as an argument because Clear can't
  // set `fields` and then read them: the new state is there only on the next render. Clear also
  // stays enabled while the dates are reversed, as a way out.
  function load(range: ProfitDateRange) {
    setFields(range)
    // Applying the dates already in use would hand the query the same period and fetch nothing, so
    // that case asks for a refetch. New dates need none, since the changed query loads by itself;
    // doing both would ask for the old period again.
    if (range.startDate === appliedPeriod.startDate && range.endDate === appliedPeriod.endDate) void refetch()
    else setAppliedPeriod(range)
  }

  // The analysis is passed in at the click, so a later load can't change the file halfway. Both
  // buttons stay disabled until there is data.
  const downloadPdf = useAppMutation({
    mutationFn: async (analysis: ProfitAnalysis) => saveFile(await buildProfitAnalysisPdf(analysis, context)),
    successToast: { title: 'Success', description: 'Profit analysis PDF downloaded successfully' },
    errorToast: { title: 'Error', description: 'Failed to generate PDF' },
  })
  const downloadCsv = useAppMutation({
    // The CSV is built without waiting, but inside an async function, so an error thrown while
    // building it becomes a rejection and ends in the error toast like a failed save.
    mutationFn: async (analysis: ProfitAnalysis) =>
      saveFile(csvFile('profit-analysis', buildProfitAnalysisCsv(analysis, context))),
    successToast: { title: 'Success', description: 'Profit analysis CSV exported successfully' },
    errorToast: { title: 'Error', description: 'Failed to export CSV' },
  })

  // The error notice waits until fetching stops, so a retry shows the loading line instead of
  // both. The heading names `appliedPeriod`, not `fields`, because dates typed but not applied
  // have no bearing on the figures. The bottom line is optional; when it is there, the notice on
  // missing postings comes first, as it qualifies those figures. Its link needs access to
  // accounting, while its refresh repeats the query for the applied period and leaves the typed
  // dates alone.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <h2 className="font-semibold text-base text-ink">Profit Analysis</h2>
          <p className="text-ink-soft text-sm">Comprehensive profit and cost analysis for your products</p>
        </div>
        <div className="flex flex-wrap gap-2">
          <Button icon={<RotateCw />} busy={isFetching} disabled={isReversed} onClick={() => load(fields)}>
            Refresh
          </Button>
          <Button
            icon={<FileText />}
            busy={downloadPdf.isPending}
            disabled={!data}
            onClick={() => data && downloadPdf.mutate(data)}
          >
            Download PDF
          </Button>
          <Button
            icon={<FileSpreadsheet />}
            disabled={!data}
            onClick={() => data && downloadCsv.mutate(data)}
          >
            Export CSV
          </Button>
        </div>
      </div>
      <Card title="Date Range Filter" description="Without dates, the figures cover all time.">
        <div className="grid grid-cols-2 items-start gap-3 sm:flex">
          <Field label="Start Date" className="sm:w-48">
            <DateInput
              value={fields.startDate}
              onValueChange={(startDate) => setFields({ ...fields, startDate })}
            />
          </Field>
          <Field
            label="End Date"
            className="sm:w-48"
            error={isReversed && 'Must be on or after the start date'}
          >
            <DateInput
              value={fields.endDate}
              onValueChange={(endDate) => setFields({ ...fields, endDate })}
            />
          </Field>
          <Button className="sm:mt-6.5" busy={isFetching} disabled={isReversed} onClick={() => load(fields)}>
            Apply Filter
          </Button>
          <Button className="sm:mt-6.5" variant="ghost" onClick={() => load(ALL_TIME)}>
            Clear
          </Button>
        </div>
      </Card>
      {isError && !isFetching && (
        <Notice tone="danger">Failed to load profit analysis data. Please try again.</Notice>
      )}
      {isFetching && <LoadingState className="py-4">Loading profit analysis...</LoadingState>}
      {data && (
        <>
          <h3 className="font-semibold text-base text-ink">{periodText(appliedPeriod)}</h3>
          {data.bottomLine && (
            <>
              <MissingPostings
                failed={data.bottomLine.failed_postings}
                waiting={data.bottomLine.waiting_postings}
                figures="The figures of the bottom line"
                review={
                  mayOpen('/accounting') && (
                    <Link to="/accounting?tab=transactions" className={buttonStyles({ size: 'sm' })}>
                      Review
                    </Link>
                  )
                }
                isRefreshing={isFetching}
                onRefresh={() => void refetch()}
              />
              <BottomLine books={data.bottomLine} />
            </>
          )}
          <ProfitSummary analysis={data} />
          <ReturnsAnalysis returns={data.returns} revenue={data.summary.total_revenue} />
          <ProductProfit analysis={data} />
        </>
      )}
    </div>
  )
}
