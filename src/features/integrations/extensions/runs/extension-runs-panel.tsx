/*
 * Lists the recent runs of one extension, with a button to fetch them again. Each row is a button
 * that opens the run's details beneath it. The rows come from a query for the current store and
 * extension, and times are shown in the store's time zone.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { extensionRunsQuery } from '@/services/integrations/extensions-service'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { RunDetails, RunStatus } from './run-parts'

/**
 * Text that does not parse as a date is shown unchanged instead of being passed to the formatter.
 */
const formatRunTime = (text: string, timeZone: string) =>
  Number.isNaN(Date.parse(text)) ? text : formatStoreDateTime(text, timeZone)

export function ExtensionRunsPanel({ extensionId }: { extensionId: string }) {
  const runs = useQuery(extensionRunsQuery(useStoreId(), extensionId))
  const timeZone = useStoreTimezone()
  // One id, so at most one run is open. Because it is an id and not a position, the same run stays
  // open when a refresh puts newer rows above it.
  const [openId, setOpenId] = useState<string | null>(null)
  // `isFetching` is also true during a background refetch, so the button shows busy for those as
  // well as for its own clicks. If a refetch fails, the rows already loaded remain and the error
  // appears above them.
  return (
    <div className="flex flex-col gap-2 border-line border-t pt-3 text-sm">
      <div className="flex items-center justify-between">
        <h4 className="font-medium text-ink">Recent activity</h4>
        <Button
          size="sm"
          variant="ghost"
          icon={<RefreshCw />}
          busy={runs.isFetching}
          onClick={() => runs.refetch()}
        >
          Refresh
        </Button>
      </div>
      {runs.isRefetchError && <Notice tone="danger">{runs.error.message}</Notice>}
      <QueryState
        query={runs}
        loading={<ListRowsSkeleton rows={2} />}
        empty={<p className="text-ink-soft">No activity yet. Test-run this automation to see it here.</p>}
      >
        {(rows) => (
          <ul className="divide-y divide-line-soft">
            {rows.map((run) => {
              const isOpen = run.id === openId
              const time = formatRunTime(run.created_at, timeZone)
              // The duration is compared with null so that a run of 0 ms still shows its time. On
              // narrow screens the date is hidden in the row and appears in the opened details
              // instead. The closing message needs all three to be missing: `== null` covers null
              // and undefined but lets an output of 0 or false count as recorded, and the log test
              // treats an empty log like none.
              return (
                <li key={run.id}>
                  <button
                    type="button"
                    aria-expanded={isOpen}
                    className="focus-ring-inside tap flex w-full items-center gap-3 py-2 text-left"
                    onClick={() => setOpenId(isOpen ? null : run.id)}
                  >
                    <RunStatus status={run.status} />
                    <span className="mr-auto truncate text-ink">{run.trigger ?? 'Manual'}</span>
                    {run.duration_ms !== null && (
                      <span className="shrink-0 text-ink-soft tabular-nums">{run.duration_ms} ms</span>
                    )}
                    <span className="text-ink-soft tabular-nums max-sm:hidden">{time}</span>
                    <ChevronDown
                      aria-hidden="true"
                      className={cn('size-4 shrink-0 text-ink-faint', isOpen && 'rotate-180')}
                    />
                  </button>
                  {isOpen && (
                    <div className="flex flex-col gap-2 pb-3 text-ink-soft">
                      <p className="sm:hidden">{time}</p>
                      <RunDetails {...run} />
                      {!run.error && run.output == null && !run.log?.length && (
                        <p>No output was recorded for this run.</p>
                      )}
                    </div>
                  )}
                </li>
              )
            })}
          </ul>
        )}
      </QueryState>
    </div>
  )
}
