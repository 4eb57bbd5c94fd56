/*
 * Lists the store's support requests with search, a status filter and pages, and opens one in a
 * dialog. The query comes from the parent, and filtering and paging work in memory on the tickets
 * it has already loaded. Data runs from the query through the filter to the current page of the
 * list, while the footer counts the filtered tickets. Clicking a row or its view button stores
 * that ticket, which mounts the dialog; closing it sets the ticket back to null.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { Eye, LifeBuoy } from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import {
  SUPPORT_PAGE_SIZE,
  SUPPORT_REQUEST_STATUS_CLASSES,
  supportAnsweredByLabel,
} from '@/shared/support-requests'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { RequestDialog } from './request-dialog'
import { RequestStatusBadge } from './request-status-badge'
import type { SupportRequests, SupportTicket } from './support-service'

/**
 * Exported because the section's refresh button reports a failed reload in the same words.
 */
export const REQUESTS_LOAD_ERROR = 'Could not load your support requests.'

/**
 * The status names are the keys of the class map and serve as both value and label, so a status
 * added to that map also becomes a filter option. "all" is reserved for no filter and must not be
 * the name of a real status.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  ...Object.keys(SUPPORT_REQUEST_STATUS_CLASSES).map((value) => ({ value, label: value })),
]

/**
 * A request with an empty subject still needs a title that can be read and clicked.
 */
const subjectOf = (ticket: SupportTicket) => ticket.subject || 'Support request'
/**
 * Used twice: as the cell of the status column and as the trailing part of a list item.
 */
const statusOf = (ticket: SupportTicket) => <RequestStatusBadge status={ticket.status} />

export function RequestsTab({
  query,
  onNewRequest,
}: {
  /**
   * Owned by the parent, so that its refresh button and this list work on the same result.
   */
  query: UseQueryResult<SupportRequests>
  onNewRequest: () => void
}) {
  const platformName = usePlatformDisplayName()
  const timeZone = useStoreTimezone()
  const list = useListState({ filters: { search: '', status: 'all' }, pageSize: SUPPORT_PAGE_SIZE })
  // Holds the row as it was when clicked. The dialog fetches the current version itself, so this
  // copy need not follow the list.
  const [openedTicket, setOpenedTicket] = useState<SupportTicket | null>(null)

  const { search, status } = list.filters
  // Trimmed and lowercased once here, to be compared with lowercased text below.
  const searchText = search.trim().toLowerCase()
  // Both conditions must hold: the exact status, and the search text somewhere in the subject or
  // the number. With " 12 " typed and the status "all", ticket 3120 matches, because "3120"
  // contains "12". An empty search matches everything, since every string includes the empty one.
  // While nothing is loaded the list is empty.
  const matches = (query.data?.tickets ?? []).filter(
    (ticket) =>
      (status === 'all' || ticket.status === status) &&
      [ticket.subject, ticket.frappe_ticket_id].some((text) => text.toLowerCase().includes(searchText)),
  )

  // Gives "#3120", or "#3120 · Answered by …" where the resolver kind yields a label.
  const numberOf = (ticket: SupportTicket) => {
    const answerer = supportAnsweredByLabel(ticket.resolver_kind, platformName)
    return `#${ticket.frappe_ticket_id}${answerer ? ` · Answered by ${answerer}` : ''}`
  }
  // The key is both the column's identity and the ticket field to read, so it is limited to the
  // two date fields.
  const dateColumn = (key: 'created_at' | 'updated_at', header: string): DataListColumn<SupportTicket> => ({
    key,
    header,
    mobile: 'meta',
    cell: (ticket) => formatStoreDateTime(ticket[key], timeZone),
  })
  // The request and status columns are hidden on mobile; the list gets the same content through
  // primary, secondary and trailing.
  const columns: DataListColumn<SupportTicket>[] = [
    {
      key: 'request',
      header: 'Request',
      mobile: 'hidden',
      cell: (ticket) => (
        <>
          <p className="font-medium text-ink">{subjectOf(ticket)}</p>
          <p className="text-ink-faint text-xs">{numberOf(ticket)}</p>
        </>
      ),
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
    dateColumn('created_at', 'Raised'),
    dateColumn('updated_at', 'Last update'),
  ]

  return (
    <div ref={list.topRef} className="flex flex-col gap-4">
      <QueryState
        query={query}
        errorTitle={REQUESTS_LOAD_ERROR}
        isEmpty={query.data?.tickets.length === 0}
        empty={
          <EmptyState
            icon={<LifeBuoy />}
            title="No support requests yet"
            description={
              query.data?.is_read &&
              'When you need a hand, raise a request. It goes to our support team, who answer you by email.'
            }
            action={query.data?.is_read && <Button onClick={onNewRequest}>New request</Button>}
          />
        }
      >
        {() => (
          <>
            <ListToolbar
              list={list}
              label="Search your requests"
              filters={[{ name: 'status', label: 'Status', options: STATUSES }]}
            />
            <ResponsiveDataList
              label="Support requests"
              items={list.pageOf(matches)}
              columns={columns}
              rowKey={(ticket) => ticket.id}
              primary={subjectOf}
              secondary={numberOf}
              trailing={statusOf}
              onRowClick={setOpenedTicket}
              actionsHeader="Actions"
              actions={(ticket) => (
                <IconButton label="View request" icon={<Eye />} onClick={() => setOpenedTicket(ticket)} />
              )}
              empty={
                <EmptyState
                  title="No requests match your filters"
                  description="Try a different search or status."
                />
              }
            />
            <PaginationFooter label="requests" {...list.pagination(matches.length)} />
          </>
        )}
      </QueryState>
      {openedTicket && <RequestDialog listed={openedTicket} onClose={() => setOpenedTicket(null)} />}
    </div>
  )
}
