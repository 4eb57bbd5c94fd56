/*
 * Shows the super admin audit trail: four counters, a filter by action code and a paged list of
 * entries. The list state holds the search text and the page, and usePagedQuery combines it with
 * the entries query. The counters come from a separate query that takes no filter, so they do not
 * change with the search. Small cell renderers are shared between the table columns and the
 * compact layout, so both present an entry alike.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarDays, Clock, ScrollText, Users } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import type { DataListColumn } from '@/ui/data-list-types'
import { EmptyState } from '@/ui/empty-state'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { StatGrid } from '@/ui/stat-card'
import { OperatorStatCard } from '../operator-stat-card'
import { auditEntriesQuery, auditStatsQuery, type OperatorAuditEntry } from './audit-service'

const OPERATOR_AUDIT_PAGE_SIZE = 50

/**
 * Each key is read straight from the stats result, so it must match a field name there. The
 * remaining properties are spread onto the card.
 */
const COUNTERS = [
  { key: 'total_entries', title: 'Total entries', icon: ScrollText },
  { key: 'today', title: 'Today', hint: 'Since midnight local', icon: Clock },
  { key: 'last_7d', title: 'Last 7 days', icon: CalendarDays },
  { key: 'distinct_actors', title: 'Distinct actors', hint: 'Unique super admins', icon: Users },
] as const

/**
 * Used for the action column and, on mobile where that column is hidden, as the trailing element.
 */
const actionBadge = ({ action }: OperatorAuditEntry) => <Badge>{action}</Badge>

/**
 * The id is cut to eight characters for display: table "stores" with id "3f2a9c1e-77b0" reads
 * "stores:3f2a9c1e". The break opportunity after the colon lets a narrow cell wrap there and not
 * inside the id. Without a table the cell is a dash, even if a name or an id is present.
 */
const target = ({ target_table, target_id, target_name }: OperatorAuditEntry) =>
  target_table ? (
    <>
      {target_name && <p className="text-ink">{target_name}</p>}
      <span className="font-mono text-xs">
        {target_table}
        {target_id && (
          <>
            :<wbr />
            {target_id.slice(0, 8)}
          </>
        )}
      </span>
    </>
  ) : (
    '—'
  )

/**
 * The browser string appears only as a tooltip on the address, so an entry without an address
 * shows a dash and no user agent. Null is turned into undefined because the title attribute's type
 * does not accept null.
 */
const origin = ({ ip_address, user_agent }: OperatorAuditEntry) =>
  ip_address ? (
    <span className="font-mono text-xs" title={user_agent ?? undefined}>
      {ip_address}
    </span>
  ) : (
    '—'
  )

export default function AuditLogPage() {
  const list = useListState({ filters: { search: '' }, pageSize: OPERATOR_AUDIT_PAGE_SIZE })
  const entries = usePagedQuery(list, auditEntriesQuery)
  // Independent of the list, so a failed or slow stats request does not hold back the entries. A
  // counter without data shows a dash, but a real zero shows as 0, because only null and undefined
  // fall through to the dash. Grouping is fixed to US style, so 12345 reads 12,345.
  const stats = useQuery(auditStatsQuery)
  const timeZone = useStoreTimezone()
  // Defined inside the component because it needs the timezone from the hook. It fills both the
  // When column and the secondary line on mobile.
  const when = (entry: OperatorAuditEntry) => formatStoreDateTime(entry.created_at, timeZone)
  // Columns marked hidden on mobile are those whose content the list already receives as primary,
  // secondary or trailing. Keep the two in step, or a value will appear twice or vanish on small
  // screens.
  const columns: DataListColumn<OperatorAuditEntry>[] = [
    {
      key: 'when',
      header: 'When',
      className: 'whitespace-normal text-ink-soft',
      cell: when,
      mobile: 'hidden',
    },
    {
      key: 'actor',
      header: 'Actor',
      // The From column is hidden on tablets, so the address moves under the actor there. The
      // check on ip_address keeps origin from adding its dash below the email.
      cell: (entry) => (
        <>
          {entry.actor_email_at_time}
          <p className={ON_TABLETS}>{entry.ip_address && origin(entry)}</p>
        </>
      ),
      className: 'text-ink',
      mobile: 'hidden',
    },
    { key: 'action', header: 'Action', cell: actionBadge, mobile: 'hidden' },
    {
      key: 'target',
      header: 'Target',
      className: 'whitespace-normal text-ink-soft',
      cell: target,
      mobile: 'meta',
    },
    { key: 'from', header: 'From', cell: origin, mobile: 'meta', tablet: 'hidden' },
  ]
  return (
    <div ref={list.topRef} className="flex flex-col gap-4">
      <PageHeader title="Audit Log" description="Every super admin action, append-only" />
      <StatGrid>
        {COUNTERS.map(({ key, ...card }) => (
          <OperatorStatCard
            key={key}
            {...card}
            loading={stats.isPending}
            value={stats.data?.[key]?.toLocaleString('en-US') ?? '—'}
          />
        ))}
      </StatGrid>
      <div>
        <SearchField
          className="w-full sm:w-96"
          label="Filter by action code (e.g. SUSPEND_STORE)"
          value={list.filters.search}
          onValueChange={(search) => list.setFilters({ search })}
        />
      </div>
      <QueryState
        query={entries}
        errorTitle="Failed to load audit log"
        empty={
          <EmptyState
            icon={<ScrollText />}
            title="No audit entries"
            description={
              list.isFiltered ? 'No entries match this action code.' : 'Super admin actions will appear here.'
            }
          />
        }
      >
        {({ rows, total }) => {
          // The range text and the footer are both derived from the total returned with these
          // rows, so they describe the same result.
          const { first, last } = list.rangeOf(total)
          return (
            <div>
              <p className="mb-2 text-ink-soft text-sm tabular-nums">{`Showing ${first}–${last} of ${total} entries`}</p>
              <ResponsiveDataList
                label="Audit entries"
                items={rows}
                columns={columns}
                rowKey={(entry) => entry.id}
                primary={(entry) => entry.actor_email_at_time}
                secondary={when}
                trailing={actionBadge}
              />
              <PaginationFooter {...list.pagination(total)} label="entries" />
            </div>
          )
        }}
      </QueryState>
    </div>
  )
}
