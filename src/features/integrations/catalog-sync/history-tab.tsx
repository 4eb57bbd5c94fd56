/*
 * Shows the past catalog sync runs of one store as a paged list. HistoryTab owns the list state
 * and hands it to usePagedQuery, which builds its request through historyQuery. QueryState stands
 * between the query and the list, with the texts for a failed load and for a store without runs. A
 * loaded page is drawn as one Run per row, and the total that comes with the rows feeds the pager.
 */
import { CircleCheck, CircleX, History, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { plural } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { Pager } from '../pager'
import { historyQuery, type IngestionLog } from './catalog-sync-service'

/**
 * Limits the rows drawn, not the count in the summary: with 40 errors the summary reads "View 40
 * errors" and opening it lists the first 25.
 */
const SHOWN_ERRORS = 25
/**
 * Keyed by the run's status. A status without an entry here falls back to the History icon in Run,
 * so a new status still renders.
 */
const ICONS: Record<string, ReactNode> = {
  success: <CircleCheck className="text-success-ink" />,
  partial: <TriangleAlert className="text-warning-ink" />,
  failed: <CircleX className="text-danger-ink" />,
}

/**
 * Draws one run. Created and updated counts appear even at zero, while skipped and failed appear
 * only above zero. The entries in errors are called notes when the run succeeded and errors
 * otherwise. An entry with row 12 and sku TEA-1 starts with "Row 12 (TEA-1): "; one with row 0
 * shows its reason alone.
 */
function Run({ run }: { run: IngestionLog }) {
  const timeZone = useStoreTimezone()
  // A run may come without a list of errors; the empty array keeps the length checks below valid
  // and hides the details block.
  const errors = run.errors ?? []
  return (
    <li className="flex gap-3 px-4 py-3 text-sm">
      <span aria-hidden="true" className="pt-0.5 *:size-4">
        {ICONS[run.status] ?? <History className="text-brand-600" />}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-2">
          <span className="font-medium capitalize">{run.status}</span>
          {run.trigger && <Badge>{run.trigger.replace('_', ' ').toUpperCase()}</Badge>}
          {run.format && <Badge>{run.format.toUpperCase()}</Badge>}
          <span className="text-ink-soft">{formatStoreDateTime(run.created_at, timeZone)}</span>
        </div>
        <p className="flex flex-wrap gap-x-3 text-ink-soft tabular-nums">
          <span>{run.rows_created} created</span>
          <span>{run.rows_updated} updated</span>
          {run.rows_skipped > 0 && <span>{run.rows_skipped} skipped</span>}
          {run.rows_failed > 0 && <span className="text-danger-ink">{run.rows_failed} failed</span>}
        </p>
        {errors.length > 0 && (
          <details>
            <summary className={cn('cursor-pointer', run.status !== 'success' && 'text-danger-ink')}>
              View {errors.length} {plural(errors.length, run.status === 'success' ? 'note' : 'error')}
            </summary>
            {errors.slice(0, SHOWN_ERRORS).map(({ row, sku, reason }) => (
              <p key={`${row} ${reason}`} className="wrap-anywhere text-ink-soft">
                {row > 0 && `Row ${row}${sku ? ` (${sku})` : ''}: `}
                {reason}
              </p>
            ))}
          </details>
        )}
      </div>
      <span className="shrink-0 text-ink-soft tabular-nums">{run.rows_total} rows</span>
    </li>
  )
}

export function HistoryTab({ storeId }: { storeId: string }) {
  // There are no filters here, so paging is the only thing that changes the request. The same list
  // object later turns the total into the pager's props.
  const list = useListState({ filters: {}, pageSize: 10 })
  const history = usePagedQuery(list, (request) => historyQuery(storeId, request))
  return (
    <QueryState
      query={history}
      errorTitle="Failed to load sync history."
      empty={
        <EmptyState
          icon={<History />}
          title="No sync runs yet"
          description="Runs appear here after the first sync."
        />
      }
    >
      {({ rows, total }) => (
        <>
          <Card flush>
            <ul className="divide-y divide-line">
              {rows.map((run) => (
                <Run key={run.id} run={run} />
              ))}
            </ul>
          </Card>
          <Pager {...list.pagination(total)} />
        </>
      )}
    </QueryState>
  )
}
