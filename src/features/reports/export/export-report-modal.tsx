/*
 * Shows a dialog in which the user picks a file format and the report sections to include, then
 * builds and saves the file. The choices live in the component's state, and pressing Export hands
 * the current report to a mutation that reads them and calls the matching builder. The dialog
 * closes when the mutation ends, whether it succeeded or failed, with a toast for a failure.
 */
import { Download, FileSpreadsheet, FileText, Image } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import type { ComprehensiveReport } from '@/services/reports/reports-service'
import { csvFile } from '@/shared/reports/report-files'
import { useReportContext } from '@/shared/reports/use-report-context'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { useNotify } from '@/ui/use-notify'
import { buildBusinessReportCsv, buildBusinessReportPdf, type ReportSectionId } from './business-report'

/**
 * `as const` keeps the values literal, and the type of the `format` state is derived from them, so
 * the buttons and the state cannot drift apart.
 */
const FORMATS = [
  { value: 'pdf', label: 'PDF', icon: <FileText /> },
  { value: 'csv', label: 'CSV', icon: <FileSpreadsheet /> },
  { value: 'png', label: 'PNG', icon: <Image /> },
] as const

/**
 * The order here is that of the checkboxes and also settles which sections start ticked. The order
 * within the file is fixed separately in `FILE_ORDER`, so moving an entry does not move its
 * section in an export.
 */
const REPORT_EXPORT_SECTIONS: { id: ReportSectionId; label: string; description: string }[] = [
  { id: 'salesOverview', label: 'Sales Overview', description: 'Revenue, transactions, and growth metrics' },
  { id: 'topProducts', label: 'Top Products', description: 'Best performing products by revenue' },
  { id: 'topCustomers', label: 'Top Customers', description: 'Highest value customers' },
  {
    id: 'marketingPerformance',
    label: 'Marketing Performance',
    description: 'Promotions, campaigns, and gift cards',
  },
  { id: 'inventorySnapshot', label: 'Inventory Snapshot', description: 'Stock levels and categories' },
  { id: 'paymentMethods', label: 'Payment Methods', description: 'Payment method breakdown' },
  { id: 'dailyTrends', label: 'Daily Trends', description: 'Performance trends over time' },
]

/**
 * Derived from the list above, so a section added there is covered by Select All as well.
 */
const ALL_SECTIONS = REPORT_EXPORT_SECTIONS.map(({ id }) => id)

/**
 * An undefined `report` keeps the dialog hidden even while `isOpen` is true.
 */
interface ExportReportModalProps {
  isOpen: boolean
  onClose: () => void
  report: ComprehensiveReport | undefined
}

/** Stays mounted while closed, so that its choices hold from one export to the next. */
export function ExportReportModal({ isOpen, onClose, report }: ExportReportModalProps) {
  // All hooks run before the early return below, since React needs the same hooks in the same
  // order on each render, open or closed.
  const context = useReportContext()
  const { notifyInfo } = useNotify()
  const [format, setFormat] = useState<(typeof FORMATS)[number]['value']>('pdf')
  // The first five entries start ticked, from the sales overview to the inventory snapshot;
  // payment methods and daily trends have to be added by hand. Inserting an entry among the first
  // five pushes the fifth out of this default.
  const [sections, setSections] = useState(ALL_SECTIONS.slice(0, 5))
  // The report arrives as input, already known to be defined, while the format, sections and
  // context come from the render in which Export was pressed. The PDF is awaited before saving, so
  // a failed build saves nothing and reaches the error toast.
  const exportBusinessReport = useAppMutation({
    async mutationFn(report: ComprehensiveReport) {
      if (format === 'pdf') saveFile(await buildBusinessReportPdf(report, sections, context))
      else if (format === 'csv')
        saveFile(csvFile('business-report', buildBusinessReportCsv(report, sections, context)))
      else {
        notifyInfo(
          'PNG export would capture the current dashboard view. This feature needs a page-capture component to be integrated.',
        )
      }
    },
    errorToast: { title: 'Export failed. Please try again.' },
    onClose,
    onError: onClose,
  })
  // Hides the dialog without unmounting the component, so the state above is kept. It also narrows
  // `report`, which lets the Export button pass it to the mutation.
  if (!isOpen || !report) return null

  // Export is disabled while no section is ticked, so a file without sections cannot be requested
  // here. Ticking appends an id to the end of a new array and unticking filters it out into
  // another, so `ALL_SECTIONS`, which Select All puts into the state as it is, does not get
  // changed. The resulting order follows the clicks, which does no harm because the builders sort
  // the sections themselves.
  return (
    <Dialog
      title="Export Report"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            icon={<Download />}
            busy={exportBusinessReport.isPending}
            disabled={sections.length === 0}
            onClick={() => exportBusinessReport.mutate(report)}
          >
            {exportBusinessReport.isPending ? 'Exporting...' : 'Export'}
          </Button>
        </>
      }
    >
      <fieldset>
        <legend className="mb-2 font-medium text-ink text-sm">Export Format</legend>
        <div className="grid grid-cols-3 gap-2">
          {FORMATS.map(({ value, label, icon }) => (
            <Button
              key={value}
              icon={icon}
              aria-pressed={value === format}
              className={cn(
                value === format && 'border-brand-600 bg-brand-50 text-brand-700 hover:bg-brand-50',
              )}
              onClick={() => setFormat(value)}
            >
              {label}
            </Button>
          ))}
        </div>
      </fieldset>
      <fieldset className="mt-5">
        <legend className="mb-2 font-medium text-ink text-sm">Include Sections</legend>
        <div className="flex flex-col gap-2">
          {REPORT_EXPORT_SECTIONS.map(({ id, label, description }) => (
            <Checkbox
              key={id}
              label={label}
              hint={description}
              checked={sections.includes(id)}
              onCheckedChange={(checked) =>
                setSections(checked ? [...sections, id] : sections.filter((other) => other !== id))
              }
            />
          ))}
        </div>
        <div className="mt-3 flex gap-2">
          <Button size="sm" variant="ghost" onClick={() => setSections(ALL_SECTIONS)}>
            Select All
          </Button>
          <Button size="sm" variant="ghost" onClick={() => setSections([])}>
            Select None
          </Button>
        </div>
      </fieldset>
    </Dialog>
  )
}
