/*
 * Lists system errors under three summary cards, with a details panel for the one row that is
 * expanded. The source and the resolved switch go into the query, while the search text only
 * narrows the rows already loaded. Resolving or reopening an error invalidates the whole error
 * log, so the rows, the cards and the open panel are all drawn from the same fresh result.
 */
import { useQuery } from '@tanstack/react-query'
import { Bug, ChevronDown, ChevronRight, CircleCheck, Crosshair, Repeat } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { OperatorStatCard } from '../operator-stat-card'
import { ErrorDetails } from './error-details'
import {
  ERROR_LOG_KEY,
  errorLogQuery,
  type SystemErrorLog,
  setSystemErrorResolved,
} from './error-log-service'

/**
 * Tests the higher limit first: 12 occurrences give danger, 3 to 9 give warning, and 2 stay
 * neutral.
 */
function frequencyOf({ occurrence_count: count }: SystemErrorLog) {
  return (
    <Badge tone={count >= 10 ? 'danger' : count >= 3 ? 'warning' : 'neutral'}>
      {count.toLocaleString('en-US')}×
    </Badge>
  )
}

/**
 * Used both as the primary text of the list and inside the message column, clamped to two lines;
 * the details panel has the full text.
 */
const messageOf = (row: SystemErrorLog) => (
  <span className="line-clamp-2 whitespace-normal wrap-anywhere">{row.message}</span>
)

export default function ErrorLogsPage() {
  const { filters, setFilters } = useListState({
    filters: { search: '', source: '', resolved: false },
  })
  const { search, source, resolved } = filters
  // Holds the id and not the row, so that the panel shows the refetched row and not an old copy.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  const zone = useStoreTimezone()
  const query = useQuery(errorLogQuery({ resolved, source }))
  // Sends the opposite of the row's present state: a null resolved_at asks for resolved, anything
  // else reopens. The row is also the pending input, by which its own button is disabled while the
  // change runs.
  const toggle = useAppMutation({
    mutationFn: (row: SystemErrorLog) => setSystemErrorResolved(row.id, row.resolved_at === null),
    invalidates: [ERROR_LOG_KEY],
    errorToast: 'Failed to update',
  })

  // Until data arrives there are no rows and no summary, so the cards fall back to a dash. The
  // summary takes no filter, so its numbers don't follow the source or the switch.
  const { rows = [], summary } = query.data ?? {}
  // Searches just the loaded rows, at most the service's limit of 200, so an error beyond them
  // isn't found here.
  const shownErrors = rows.filter((row) => matchesSearch([row.source, row.error_code, row.message], search))
  // Looked up among the shown rows, so the panel closes when the search or a refetch removes its
  // row. The id is kept, and the panel comes back if the row does.
  const expanded = shownErrors.find((row) => row.id === expandedId)
  // The options come from the loaded rows, plus the chosen source. Without that, a source with no
  // rows left would vanish from its own select: with "worker" chosen and nothing loaded, the list
  // is still "worker". Empty sources are dropped, since "All sources" already uses the empty
  // value.
  const sources = [...new Set([source, ...rows.map((row) => row.source)])].filter(Boolean).sort()
  // True only while there is no data for these filters; a background refetch leaves the card
  // values standing.
  const loading = query.isPending

  // A failed refetch puts a notice above the rows that are still there. The two empty states
  // differ: one is for a log without errors, the other for a search that matches none.
  return (
    <>
      <PageHeader
        className="mb-5"
        title="Error Logs"
        description="System failures (edge functions, render crashes, workers), deduplicated with frequency."
      />
      <div className="mb-4 grid gap-3 sm:grid-cols-3">
        <OperatorStatCard
          title="Unique unresolved errors"
          icon={Bug}
          loading={loading}
          value={summary?.unique_unresolved.toLocaleString('en-US') ?? '—'}
        />
        <OperatorStatCard
          title="Total occurrences"
          hint="Across unresolved errors"
          icon={Repeat}
          loading={loading}
          value={summary?.total_occurrences.toLocaleString('en-US') ?? '—'}
        />
        <OperatorStatCard
          title="Top source"
          icon={Crosshair}
          loading={loading}
          value={summary?.top_source ?? '—'}
        />
      </div>
      <Toolbar className="mb-3">
        <SearchField
          label="Search errors"
          placeholder="Search by message, code, or source..."
          value={search}
          onValueChange={(text) => setFilters({ search: text })}
        />
        <Select
          aria-label="Source"
          className="sm:w-56"
          value={source}
          options={[
            { value: '', label: 'All sources' },
            ...sources.map((value) => ({ value, label: value })),
          ]}
          onValueChange={(value) => setFilters({ source: value })}
        />
        <Checkbox
          label="Show resolved"
          checked={resolved}
          onCheckedChange={(checked) => setFilters({ resolved: checked })}
        />
      </Toolbar>
      {query.isRefetchError && (
        <Notice tone="danger" className="mb-3">
          {query.error.message || 'Failed to load error logs'}
        </Notice>
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load error logs"
        empty={
          <EmptyState
            icon={<CircleCheck className="text-success" />}
            title={resolved ? 'No resolved errors' : 'No unresolved errors'}
            description={!resolved && 'Nothing to fix right now.'}
          />
        }
      >
        {() => (
          <ResponsiveDataList
            label="Errors"
            items={shownErrors}
            rowKey={(row) => row.id}
            primary={messageOf}
            secondary={(row) => (
              <span className="font-mono">{[row.source, row.error_code].filter(Boolean).join(' · ')}</span>
            )}
            trailing={frequencyOf}
            onRowClick={({ id }) => setExpandedId(id === expandedId ? null : id)}
            columns={[
              {
                key: 'source',
                header: 'Source',
                mobile: 'hidden',
                cell: (row) => <Badge className="font-mono">{row.source}</Badge>,
              },
              { key: 'code', header: 'Code', mobile: 'hidden', cell: (row) => row.error_code || '—' },
              {
                key: 'message',
                header: 'Message',
                mobile: 'hidden',
                className: 'text-ink',
                // The arrow only reflects the state; the click on the row opens it, or closes it
                // if it is already open.
                cell: (row) => (
                  <span className="flex min-w-48 items-start gap-1.5 [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-ink-faint">
                    {row.id === expandedId ? <ChevronDown /> : <ChevronRight />}
                    {messageOf(row)}
                  </span>
                ),
              },
              { key: 'frequency', header: 'Frequency', mobile: 'hidden', numeric: true, cell: frequencyOf },
              {
                key: 'seen',
                header: 'Last seen',
                mobile: 'meta',
                cell: (row) => formatStoreDateTime(row.last_seen_at, zone),
              },
            ]}
            actionsHeader="Actions"
            actions={(row) => (
              <Button
                size="sm"
                disabled={toggle.pendingInput?.id === row.id}
                onClick={() => toggle.mutate(row)}
              >
                {row.resolved_at ? 'Reopen' : 'Mark resolved'}
              </Button>
            )}
            empty={<EmptyState title="No matching errors" description="No errors match your search." />}
          />
        )}
      </QueryState>
      {expanded && <ErrorDetails key={expanded.id} error={expanded} zone={zone} />}
    </>
  )
}
