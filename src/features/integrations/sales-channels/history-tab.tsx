/*
 * Lists a store's past channel sync runs, one page at a time. The list state passed in drives a
 * paged query; the rows that come back are then narrowed by channel and drawn as one entry per
 * run, with its status, counts and an expandable list of errors. The pager works from the query's
 * total, not from the number of rows left after narrowing.
 */
import { History } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import { channelLabel } from '@/services/integrations/sales-channels'
import { QueryState } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { StatusBadge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Pager } from '../pager'
import { syncStatusTone } from '../sync-status-tone'
import { type ChannelSyncLog, historyQuery } from './channels-service'

/**
 * Caps the error lines drawn per run. The summary still counts the full list: a run with 40 errors
 * says 40 and lists the first 25.
 */
const ERRORS_LISTED = 25

/**
 * A status without a tone of its own falls back to brand. For an error line the reasons are used
 * first, then the error text, then the word Rejected; an empty reasons array joins to an empty
 * string and so falls through too.
 */
function Run({ run }: { run: ChannelSyncLog }) {
  const timeZone = useStoreTimezone()
  // Anything but an array counts as no errors, which hides the expandable part.
  const errors = Array.isArray(run.errors) ? run.errors : []
  return (
    <li className="flex items-start justify-between gap-4 px-5 py-3 text-ink-soft text-sm tabular-nums">
      <div className="flex min-w-0 flex-col gap-1">
        <p className="flex flex-wrap items-center gap-2">
          <StatusBadge tone={syncStatusTone(run.status) ?? 'brand'}>
            {capitalize(humanizeSnakeCase(run.status))}
          </StatusBadge>
          <span className="text-xs uppercase">
            {channelLabel(run.provider)} · {run.trigger}
          </span>
        </p>
        <p>
          {formatStoreDateTime(run.created_at, timeZone)} · {run.items_pushed} pushed
          {run.items_rejected > 0 && (
            <span className="text-danger-ink"> · {run.items_rejected} rejected</span>
          )}
        </p>
        {errors.length > 0 && (
          <details>
            <summary className="cursor-pointer text-brand-700">
              View {formatCount(errors.length, 'error')}
            </summary>
            {errors.slice(0, ERRORS_LISTED).map(({ sku, reasons, error }) => (
              <p key={sku ?? error} className="mt-1 break-words">
                {sku && `${sku}: `}
                <span className="text-danger-ink">{reasons?.join(', ') || error || 'Rejected'}</span>
              </p>
            ))}
          </details>
        )}
      </div>
      <span className="shrink-0">{formatCount(run.items_total, 'item')}</span>
    </li>
  )
}

interface HistoryTabProps {
  storeId: string
  /** A channel or "all". It narrows the loaded page only. */
  filter: string
  list: ListState<object>
}

export function HistoryTab({ storeId, filter, list }: HistoryTabProps) {
  const query = usePagedQuery(list, (request) => historyQuery(storeId, request))
  // Filters after paging: if 3 of the 10 loaded runs are for the chosen channel, 3 are shown.
  // Empty until data arrives.
  const runs = query.data?.rows.filter(({ provider }) => filter === 'all' || provider === filter) ?? []
  return (
    <>
      <Card flush>
        <QueryState
          query={query}
          errorTitle="Failed to load sync history."
          isEmpty={runs.length === 0}
          empty={
            <EmptyState
              icon={<History />}
              title="No sync runs yet"
              description="Runs appear here after the first sync."
            />
          }
        >
          {() => (
            <ul className="divide-y divide-line-soft">
              {runs.map((run) => (
                <Run key={run.id} run={run} />
              ))}
            </ul>
          )}
        </QueryState>
      </Card>
      <Pager {...list.pagination(query.data?.total ?? 0)} />
    </>
  )
}
