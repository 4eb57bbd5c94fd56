/*
 * Lets the user choose one of three financial statements, give its dates, load it, read it and
 * save it as CSV or PDF. The tab component holds the chosen kind and a single set of dates, so
 * dates picked for one statement are still there on the next tab. Its panel makes a query out of
 * the kind, the dates and the store. The query's result goes to the view on screen and to both
 * downloads, so a file holds the figures that were loaded and not a fresh fetch.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreToday } from '@/services/reports/use-store-today'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { LoadingState } from '@/ui/loading-state'
import { TabPanel, Tabs } from '@/ui/tabs'
import { toast } from '@/ui/toast'
import { Toolbar } from '@/ui/toolbar'
import { LOAD_FAILURES, statementQuery } from '../accounting-queries'
import { useBookContext } from '../book-files'
import { DateFilter, DownloadPdfButton, ExportCsvButton, PeriodFilter } from '../book-parts'
import { failureToast, successToast } from '../toasts'
import { statementCsv } from './statement-csv'
import type { Statement, StatementDates, StatementKind } from './statement-sections'
import { StatementView } from './statement-view'

/**
 * The const assertion keeps each value a literal, so that a panel can use it as the statement kind
 * for the query and for the lookup of the load failure.
 */
const STATEMENTS = [
  {
    value: 'income-statement',
    label: 'Income Statement',
    shortLabel: 'P&L',
    title: 'Income Statement (Profit & Loss)',
    description: 'Revenue, expenses, and net income for a specific period',
    badge: 'Financial Performance',
  },
  {
    value: 'balance-sheet',
    label: 'Balance Sheet',
    shortLabel: 'Balance',
    title: 'Balance Sheet',
    description: 'Assets, liabilities, and equity as of a specific date',
    badge: 'Financial Position',
  },
  {
    value: 'cash-flow',
    label: 'Cash Flow Statement',
    shortLabel: 'Cash Flow',
    title: 'Cash Flow Statement',
    description: 'Cash flows from operating, investing, and financing activities',
    badge: 'Cash Movement Analysis',
  },
] as const

/**
 * Needs a date in the form YYYY-MM-DD: of '2026-03-17' the first eight characters are '2026-03-',
 * which gives a start of '2026-03-01'. The period ends, and the balance sheet stands, on the day
 * itself.
 */
function monthOf(today: string): StatementDates {
  return { startDate: `${today.slice(0, 8)}01`, endDate: today, asOfDate: today }
}

export function FinancialStatementsTab() {
  const [kind, setKind] = useState<StatementKind>('income-statement')
  // The store's day only seeds the state. A new day that begins while the tab is mounted leaves
  // the chosen dates alone.
  const [dates, setDates] = useState(monthOf(useStoreToday()))
  return (
    <Tabs
      label="Financial statements"
      items={STATEMENTS}
      value={kind}
      onValueChange={setKind}
      className="print:[&>[role=tablist]]:hidden"
    >
      {STATEMENTS.map((about) => (
        <TabPanel key={about.value} value={about.value}>
          <StatementPanel
            about={about}
            dates={dates}
            onDatesChange={(changes) => setDates({ ...dates, ...changes })}
          />
        </TabPanel>
      ))}
    </Tabs>
  )
}

interface StatementPanelProps {
  about: (typeof STATEMENTS)[number]
  dates: StatementDates
  /**
   * Takes only the dates that changed; the tab lays them over the others, so a new as-of date
   * keeps the period.
   */
  onDatesChange: (changes: Partial<StatementDates>) => void
}

function StatementPanel({ about, dates, onDatesChange }: StatementPanelProps) {
  const { value: kind, label } = about
  const context = useBookContext()
  const isAsOf = kind === 'balance-sheet'
  // A cleared date is an empty string and counts as missing: a start of '2026-03-01' with an end
  // of '' gives false. Each kind looks only at the dates it uses.
  const hasDates = Boolean(isAsOf ? dates.asOfDate : dates.startDate && dates.endDate)
  // With its dates present the query loads by itself, without a click on the button. The flag
  // comes after the spread so that it has the last word.
  const query = useQuery({ ...statementQuery(useStoreId(), kind, dates), enabled: hasDates })
  const statement = query.data
  // The PDF code is imported on the first download, which keeps it out of the tab's own load. As a
  // mutation, the slow work can show on the button and a failure becomes a toast; the CSV is built
  // directly in the click.
  const pdf = useAppMutation({
    mutationFn: async (loaded: Statement) => {
      const { statementPdf } = await import('./statement-pdf')
      saveFile(await statementPdf(loaded, context))
    },
    successToast: successToast('Financial report PDF downloaded successfully'),
    errorToast: failureToast('Failed to generate PDF report'),
  })

  function generate() {
    // A refetch runs even when the query is disabled, so the dates must be checked here again. Its
    // failure lands in the query's state, which is why the promise can be dropped.
    if (hasDates) void query.refetch()
    else toast(failureToast(isAsOf ? 'Please select as-of date' : 'Please select start and end dates'))
  }

  // A disabled query without data stays pending although nothing is being fetched, so the loading
  // slot shows a prompt instead of a loading text while dates are missing.
  return (
    <div className="flex flex-col gap-4">
      <Card
        title={about.title}
        description={about.description}
        actions={<Badge tone="brand">{about.badge}</Badge>}
      >
        <Toolbar
          className="items-end print:hidden"
          end={
            <>
              <ExportCsvButton
                disabled={!statement}
                onClick={() => statement && saveFile(statementCsv(statement, context))}
              />
              <DownloadPdfButton
                disabled={!statement}
                busy={pdf.isPending}
                onClick={() => statement && pdf.mutate(statement)}
              />
            </>
          }
        >
          {isAsOf ? (
            <DateFilter
              label="As of Date"
              value={dates.asOfDate}
              onValueChange={(asOfDate) => onDatesChange({ asOfDate })}
            />
          ) : (
            <PeriodFilter period={dates} onChange={onDatesChange} />
          )}
          <Button variant="primary" className="max-sm:w-full" busy={query.isFetching} onClick={generate}>
            Generate Report
          </Button>
        </Toolbar>
      </Card>
      <QueryState
        query={query}
        errorTitle={LOAD_FAILURES[kind]}
        loading={
          hasDates ? (
            <LoadingState>Loading {label}...</LoadingState>
          ) : (
            <EmptyState
              title={`Click "Generate Report" to load the ${label}`}
              action={<Button onClick={generate}>Load {label}</Button>}
            />
          )
        }
      >
        {(loaded) => <StatementView title={label} statement={loaded} />}
      </QueryState>
    </div>
  )
}
