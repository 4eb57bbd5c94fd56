/*
 * Lists the requests the agency raised itself and opens the thread of the one that is clicked. The
 * query result is the single source for both the list and the dialog, with just the id of the open
 * ticket held in state. Raising a new request is left to the parent through `onNewRequest`.
 */
import { useQuery } from '@tanstack/react-query'
import { LifeBuoy } from 'lucide-react'
import { useState } from 'react'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { AgencySupportThreadDialog } from './agency-support-thread-dialog'
import { type AgencySupportTicket, ownTicketsQuery } from './support-service'
import { ticketStatusBadge, ticketSubject } from './ticket-display'

/**
 * A text of 90 characters stays whole; one of 91 becomes its first 90 and an ellipsis.
 */
const excerpt = (text: string) => (text.length > 90 ? `${text.slice(0, 90)}…` : text)

const COLUMNS: DataListColumn<AgencySupportTicket>[] = [
  {
    key: 'subject',
    header: 'Subject',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: ticketSubject,
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: ticketStatusBadge },
  {
    key: 'reply',
    header: 'Last reply',
    mobile: 'hidden',
    // `||` rather than `??`, so an empty reply shows the dash as well as a null one.
    cell: ({ last_reply }) => excerpt(last_reply || '—'),
  },
  { key: 'created', header: 'Created', cell: ({ created_at }) => formatStoreDateTime(created_at) },
]

export function OwnTickets({ agencyId, onNewRequest }: { agencyId: string; onNewRequest: () => void }) {
  const query = useQuery(ownTicketsQuery(agencyId))
  // Holds the id, not the ticket. After a reply the list is fetched again and the open dialog
  // receives the new version, where a stored ticket would stay as it was when clicked.
  const [openId, setOpenId] = useState<string | null>(null)
  // Undefined while nothing is open, before the data arrives, or when the ticket is no longer in
  // the list; in each case no dialog is rendered.
  const open = query.data?.find(({ id }) => id === openId)
  return (
    <>
      <QueryState
        query={query}
        errorTitle="Could not load your requests"
        errorDescription=""
        empty={
          <EmptyState
            icon={<LifeBuoy />}
            title="No requests yet"
            description={`Raise a request whenever you need help from ${PRODUCT_NAME}: a platform fault, or anything your merchants escalated that you can't resolve.`}
            action={<Button onClick={onNewRequest}>New request</Button>}
          />
        }
      >
        {(tickets) => (
          <ResponsiveDataList
            label="Your requests"
            items={tickets}
            rowKey={({ id }) => id}
            columns={COLUMNS}
            primary={ticketSubject}
            secondary={({ last_reply }) => last_reply}
            trailing={ticketStatusBadge}
            onRowClick={({ id }) => setOpenId(id)}
          />
        )}
      </QueryState>
      {open && <AgencySupportThreadDialog ticket={open} onClose={() => setOpenId(null)} />}
    </>
  )
}
