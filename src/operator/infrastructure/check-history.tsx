/*
 * Presents a history of status checks in two ways. `OutageHistoryPanel` shows the outages that
 * `groupOutages` makes of the checks, each with its span, severity and number of checks.
 * `RawChecksTable` lists the single checks in pages of 15, in the reverse of the given order. Both
 * only read the `history` they are given.
 */
import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { ListSection } from '../list-section'
import {
  failingWorkers,
  formatLatency,
  formatMinutes,
  groupOutages,
  STATUS_TONES,
  type StatusCheck,
} from './status-figures'

/**
 * The 30 days in the texts are not enforced here: the caller has to pass a history of that length.
 * An outage's `start` also serves as its list key, so it must be unique. The badge shows the time
 * between first and last check in whole minutes: 10:00 to 10:25 is 1,500,000 ms, divided by 60,000
 * gives 25. When start and end are the same moment, the result is 0.
 */
export function OutageHistoryPanel({ history }: { history: StatusCheck[] }) {
  const outages = groupOutages(history)
  return (
    <ListSection title="Incident history (30 days)">
      <Card flush>
        {outages.length === 0 && (
          <EmptyState
            icon={<CircleCheck className="text-success" />}
            title="No incidents in the last 30 days."
          />
        )}
        <ul className="divide-y divide-line-soft">
          {outages.map(({ start, end, worst, count }) => (
            <li key={start} className="flex items-center gap-3 px-4 py-3 text-sm">
              {worst === 'down' ? (
                <CircleX className="size-4 shrink-0 text-danger" />
              ) : (
                <TriangleAlert className="size-4 shrink-0 text-warning-ink" />
              )}
              <div className="min-w-0 flex-1">
                <p className="font-medium">{worst === 'down' ? 'Major outage' : 'Partial outage'}</p>
                <p className="text-ink-soft text-xs">
                  {formatStoreDateTime(start)} – {formatStoreDateTime(end)} · {formatCount(count, 'check')}
                </p>
              </div>
              <Badge tone={STATUS_TONES[worst]}>
                {formatMinutes(Math.round((Date.parse(end) - Date.parse(start)) / 60_000))}
              </Badge>
            </li>
          ))}
        </ul>
      </Card>
    </ListSection>
  )
}

/**
 * Shared by the time column and the phone layout's main line, so both show the same text.
 */
const timeOf = (check: StatusCheck) => formatStoreDateTime(check.checked_at)
const overallOf = ({ overall }: StatusCheck) => (
  <StatusBadge tone={STATUS_TONES[overall]}>{overall}</StatusBadge>
)

/**
 * A check without `workers` has no results per service to list, so it gets a sentence of its own
 * instead of the dash, which would read as no errors.
 */
function errorsOf(check: StatusCheck) {
  if (!check.results.workers) return <span className="text-danger-ink">The platform was not running</span>
  const keys = failingWorkers(check)
  return keys.length ? <span className="whitespace-normal text-danger-ink">{keys.join(', ')}</span> : '—'
}

/**
 * `reverse` works in place, so the history is copied first; otherwise the caller's array would
 * flip on each render. The page is cut after reversing, so page one holds the last 15 entries.
 * With 40 checks the third page holds the 10 earliest in the array.
 */
export function RawChecksTable({ history }: { history: StatusCheck[] }) {
  const list = useListState({ filters: {}, pageSize: 15 })
  return (
    <ListSection title="Recent checks (raw)">
      <ResponsiveDataList
        label="Recent checks"
        items={list.pageOf([...history].reverse())}
        rowKey={(check) => check.id}
        primary={timeOf}
        trailing={overallOf}
        columns={[
          { key: 'time', header: 'Time', mobile: 'hidden', cell: timeOf },
          { key: 'overall', header: 'Overall', mobile: 'hidden', cell: overallOf },
          {
            key: 'latency',
            header: 'Gateway latency',
            numeric: true,
            mobile: 'meta',
            cell: (check) => formatLatency(check.latency_ms),
          },
          { key: 'errors', header: 'Errors', mobile: 'meta', cell: errorsOf },
        ]}
      />
      <PaginationFooter {...list.pagination(history.length)} label="checks" />
    </ListSection>
  )
}
