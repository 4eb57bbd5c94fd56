/*
 * Shows the controls that narrow the sales history and the buttons that export it. It keeps no
 * filter of its own: each control reports its change through onChange and shows the value that
 * comes back in the filter prop. The view decides which controls appear, such as the choice of
 * user or of marketing type. The exports get the same filter and view, and their count of sales
 * read feeds the progress line at the bottom.
 */
import { Download, FileSpreadsheet } from 'lucide-react'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { Progress } from '@/ui/progress'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { type HistoryFilter, type HistoryView, INITIAL_FILTER, MARKETING_TYPES } from './history-filter'
import { PeriodFilter } from './period-filter'
import { useHistoryExports } from './use-history-exports'

/**
 * Any of these that differs from its initial value marks the toolbar as filtered. The custom dates
 * needn't be listed, since using them means a period other than the initial one, and the search
 * text can be seen in its own field.
 */
const FILTERS = ['period', 'userId', 'marketingType', 'isTimed', 'windowStart', 'windowEnd'] as const

export interface HistoryToolbarProps {
  filter: HistoryFilter
  view: HistoryView
  /**
   * While this is undefined, the choice of user offers "All Users" alone.
   */
  sellers: readonly { value: string; label: string }[] | undefined
  /**
   * Gets only the fields that changed, so the owner has to merge them into the rest of the filter.
   */
  onChange: (changes: Partial<HistoryFilter>) => void
}

/** The history's filters and export buttons. */
export function HistoryToolbar({ filter, view, sellers = [], onChange }: HistoryToolbarProps) {
  // Both exports are set up in every view, as hooks can't be called conditionally, but the button
  // for the workbook is there only in the view of all sales.
  const { report, workbook } = useHistoryExports(filter, view)
  // Either export may be running, and they share one progress line, which shows the larger count
  // and is absent at 0.
  const readCount = Math.max(report.read, workbook.read)
  // Switching the time filter off hides the two fields but leaves their values, so switching it on
  // again brings the same window back. The warning compares the times as text, which works because
  // "HH:MM" has a fixed width: with a start of 22:00 and an end of 06:00, "06:00" sorts first and
  // the warning appears. An empty end gives no warning, and equal times don't either.
  return (
    <div className="flex flex-col gap-2">
      <Toolbar
        filtered={FILTERS.some((name) => filter[name] !== INITIAL_FILTER[name])}
        end={
          <>
            <Button icon={<Download />} busy={report.isRunning} onClick={report.start}>
              Download Report
            </Button>
            {view === 'all' && (
              <Button icon={<FileSpreadsheet />} busy={workbook.isRunning} onClick={workbook.start}>
                Download All
              </Button>
            )}
          </>
        }
      >
        <SearchField
          label="Search transactions"
          placeholder="Search transactions..."
          className="sm:w-52"
          value={filter.search}
          onValueChange={(search) => onChange({ search })}
        />
        {view === 'by-user' && (
          <Select
            aria-label="User"
            className="sm:w-auto"
            value={filter.userId}
            onValueChange={(userId) => onChange({ userId })}
            options={[{ value: 'all', label: 'All Users' }, ...sellers]}
          />
        )}
        {view === 'marketing' && (
          <Select
            aria-label="Marketing type"
            className="sm:w-auto"
            value={filter.marketingType}
            onValueChange={(chosen) =>
              onChange({
                marketingType: MARKETING_TYPES.find(({ value }) => value === chosen)?.value ?? 'all',
              })
            }
            options={MARKETING_TYPES}
          />
        )}
        <PeriodFilter value={filter} onChange={onChange} />
        <div className="flex items-center gap-2 max-sm:w-full">
          <Button
            title="Toggle time filter"
            aria-pressed={filter.isTimed}
            className="max-sm:px-2.5 aria-pressed:border-brand-600 aria-pressed:bg-brand-50 aria-pressed:text-brand-700"
            onClick={() => onChange({ isTimed: !filter.isTimed })}
          >
            🕐 Time
          </Button>
          {filter.isTimed && (
            <>
              <Input
                type="time"
                aria-label="Start time"
                className="min-w-0 flex-1 px-1.5 sm:w-auto sm:flex-none sm:px-3"
                value={filter.windowStart}
                onValueChange={(windowStart) => onChange({ windowStart })}
              />
              <span className="text-ink-faint">to</span>
              <Input
                type="time"
                aria-label="End time"
                className="min-w-0 flex-1 px-1.5 sm:w-auto sm:flex-none sm:px-3"
                value={filter.windowEnd}
                onValueChange={(windowEnd) => onChange({ windowEnd })}
              />
            </>
          )}
        </div>
      </Toolbar>
      {filter.isTimed && filter.windowEnd && filter.windowEnd < filter.windowStart && (
        <p role="status" className="text-sm text-warning-ink">
          These times count within a day, so no sale is between them. For a shift over midnight, choose its
          first day until 23:59, then the next from 00:00.
        </p>
      )}
      {view !== 'marketing' && (
        <p className="text-ink-faint text-xs">
          Sales as they were paid, without what gift cards covered. When you count a drawer, take off expenses
          that were paid from it, and what was refunded in cash: that is under Returns, or on an online order
          that had none. Add cash payments of online orders, of gift cards, also where a refund was kept for
          one, and of collections without line items, such as deposits: they are no sales of the till.
        </p>
      )}
      {readCount > 0 && (
        <Progress label="Preparing the file" detail={`${readCount.toLocaleString()} transactions read`} />
      )}
    </div>
  )
}
