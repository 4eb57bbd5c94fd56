/*
 * Lets the user choose a report type and a period, loads the report for them and offers it as CSV
 * or PDF. Submitting the form checks the range and then runs `load`, whose result is put in the
 * `report` state. The summary and both downloads read that state and not the form's period, so
 * changing the controls alters no figures until the next load. The report type is the exception:
 * it is read from the form at the moment of download.
 */
import { Download, FileText } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { ReportChannel } from '@/services/reports/report-periods'
import { type ComprehensiveReport, generateComprehensiveReport } from '@/services/reports/reports-service'
import { DateField, SelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { useReportContext } from '@/shared/reports/use-report-context'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Spinner } from '@/ui/spinner'
import { toastError } from '@/ui/toast'
import { buildDailyReportCsv } from './daily-report-csv'
import { DailyReportSummary } from './daily-report-summary'

/**
 * `as const` keeps the values literal, so this one list feeds both the select and the schema's
 * enum. The values must also stay within `DailyReportType`, because the chosen one is handed to
 * the file builders.
 */
const REPORT_TYPES = [
  { value: 'general', label: 'General Report (Tables Only)' },
  { value: 'comprehensive', label: 'Comprehensive Report (With Narrative)' },
] as const

/**
 * The chosen value is sent to the reports service as its `period`, so an entry added here must be
 * one the service accepts.
 */
const PERIODS = [
  { value: 'day', label: 'Today' },
  { value: 'week', label: 'Last 7 Days (Default)' },
  { value: 'month', label: 'Last 30 Days' },
  { value: 'quarter', label: 'Last 90 Days' },
  { value: 'year', label: 'Last 365 Days' },
  { value: 'custom', label: 'Custom Date Range' },
] as const

/**
 * The dates may be empty strings, as they are by default and for the preset periods. Whether they
 * are needed depends on `period`, which `findRangeProblem` checks after the schema has passed.
 */
const schema = z.object({
  type: z.enum(REPORT_TYPES.map(({ value }) => value)),
  period: z.enum(PERIODS.map(({ value }) => value)),
  customStart: z.string(),
  customEnd: z.string(),
})

/**
 * Returns the message to show, or null when the range can be loaded. Dates are compared as text,
 * which matches calendar order when they are written year first: '2025-03-14' > '2025-03-09'.
 * Equal dates pass, giving a single day. The check for empty dates comes first because an empty
 * start sorts before any date and would slip through the comparison.
 */
function findRangeProblem({ period, customStart, customEnd }: Omit<z.infer<typeof schema>, 'type'>) {
  if (period !== 'custom') return null
  if (!customStart || !customEnd) return 'Please select both start and end dates for custom range'
  return customStart > customEnd ? 'Start date must be before end date' : null
}

/** Key it by the channel: a loaded report stays until the next one has arrived. */
export function DailyReportsView({ channel }: { channel: ReportChannel }) {
  const context = useReportContext()
  const { store } = useCurrentStore()
  // Stays null until the first load succeeds. A failed load leaves the earlier report here, and it
  // is shown again once the spinner goes.
  const [report, setReport] = useState<ComprehensiveReport | null>(null)
  const load = useStoreMutation({
    mutationFn: generateComprehensiveReport,
    onSuccess: setReport,
    errorToast: { title: 'Error', description: 'Failed to load report data' },
  })
  const form = useZodForm({
    schema,
    defaultValues: { type: 'general', period: 'week', customStart: '', customEnd: '' },
    // The type is dropped because it changes how a file is written and not what is loaded. A range
    // problem ends in a toast without a request, leaving the loaded report in place.
    onSubmit: ({ type: _, ...range }) => {
      const problem = findRangeProblem(range)
      return problem
        ? toastError('Error', problem)
        : load.mutateAsync({ ...range, channel, timeZone: context.timeZone })
    },
  })
  // The format travels as input so that the toasts can name it and the busy mark lands on the
  // button that was clicked.
  const download = useAppMutation({
    mutationFn: async ({ format, report }: { format: 'CSV' | 'PDF'; report: ComprehensiveReport }) => {
      // `channel` comes from the props and is not stored with the report, so the two match only as
      // long as the component is keyed by channel.
      const daily = { ...context, type: form.getValues('type'), channel, report }
      if (format === 'CSV') return saveFile(buildDailyReportCsv(daily))
      // Loads the PDF code on the first request for a PDF. If that import fails, the mutation
      // fails too and its error toast appears.
      const { buildDailyReportPdf } = await import('./daily-report-pdf')
      saveFile(await buildDailyReportPdf(daily, store?.logo_url))
    },
    successToast: (_, { format }) => ({
      title: 'Success',
      description: `${format} report downloaded successfully`,
    }),
    errorToast: (_, { format }) => ({ title: 'Error', description: `Failed to generate ${format} report` }),
  })

  // Loading takes precedence over a report already held, which is also why both download buttons
  // are disabled meanwhile. Watching `period` renders the form again on a change, so the date
  // fields appear as soon as the custom range is chosen.
  return (
    <div className="flex flex-col gap-4">
      <header>
        <h2 className="font-semibold text-base">Daily Reports</h2>
        <p className="text-ink-soft text-sm">Generate and download comprehensive business reports</p>
      </header>
      <Card
        title="Report Configuration"
        description="Select report type and time period"
        actions={<Badge tone="brand">Business Intelligence</Badge>}
      >
        <Form form={form}>
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField form={form} name="type" label="Report Type" options={REPORT_TYPES} />
            <SelectField form={form} name="period" label="Time Period" options={PERIODS} />
            {form.watch('period') === 'custom' && (
              <>
                <DateField form={form} name="customStart" label="Start Date" />
                <DateField form={form} name="customEnd" label="End Date" />
              </>
            )}
          </div>
          <div className="flex flex-wrap gap-2">
            <Button type="submit" variant="primary" busy={load.isPending}>
              Apply Filters
            </Button>
            {(['CSV', 'PDF'] as const).map((format) => (
              <Button
                key={format}
                icon={<Download />}
                disabled={!report || load.isPending}
                busy={download.pendingInput?.format === format}
                onClick={() => report && download.mutate({ format, report })}
              >
                Download {format}
              </Button>
            ))}
          </div>
        </Form>
      </Card>
      {load.isPending ? (
        <EmptyState icon={<Spinner />} title="Loading report data..." />
      ) : report ? (
        <DailyReportSummary report={report} />
      ) : (
        <EmptyState
          icon={<FileText />}
          title="No Report Generated Yet"
          description={'Select your preferred filters and click "Apply Filters" to generate report data'}
        />
      )}
    </div>
  )
}
