/*
 * Shows connect applications by status, one page at a time, and starts an approval or a rejection
 * from a card. The status filter and page live in the list state, which usePagedQuery passes to
 * applicationsQuery. Expanding a card is local state; the action buttons store the chosen
 * application, and that mounts the matching dialog.
 */
import { Inbox } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ConnectApplication } from '@/services/connect/records'
import { ApplicationCard } from '@/shared/connect/application-card'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { Select } from '@/ui/select'
import { ApproveDialog } from './approve-dialog'
import { RejectDialog } from './reject-dialog'
import { applicationsQuery, REVIEW_PAGE_SIZE } from './review-service'

/**
 * The empty value stands for All: it reaches listConnectApplications as an empty string, which is
 * falsy, so no status condition is added to the query.
 */
const STATUSES = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: '', label: 'All' },
]

export function ReviewQueue() {
  // Submission times are formatted in the store's time zone, not the browser's.
  const timeZone = useStoreTimezone()
  // Opens on pending applications, the ones still waiting for a decision.
  const list = useListState({ filters: { status: 'pending' }, pageSize: REVIEW_PAGE_SIZE })
  const query = usePagedQuery(list, applicationsQuery)
  // A single id means at most one card is open. Toggling the open card sets null; toggling another
  // card replaces the id, which closes the first.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  // Keeps the whole application, not its id, so the dialog still has its data when a refreshed
  // list no longer contains the row, as happens to an approved one under the Pending filter.
  const [approving, setApproving] = useState<ConnectApplication | null>(null)
  const [rejecting, setRejecting] = useState<ConnectApplication | null>(null)
  // The dialogs sit outside QueryState, so a list that turns empty or reloads does not unmount a
  // dialog in use. The footer waits for query.data because it needs the total.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <div className="w-44">
        <Select
          aria-label="Status"
          options={STATUSES}
          value={list.filters.status}
          onValueChange={(status) => list.setFilters({ status })}
        />
      </div>
      <QueryState
        query={query}
        errorTitle="Failed to load"
        empty={
          <EmptyState
            icon={<Inbox />}
            title="No applications"
            description="There are no applications in this status."
          />
        }
      >
        {({ rows }) =>
          rows.map((application) => (
            <ApplicationCard
              key={application.id}
              application={application}
              submitted={`${application.applicant_email} · ${formatStoreDate(application.created_at, timeZone)}`}
              reasonLabel="Rejection reason:"
              actions={
                <>
                  <Button size="sm" variant="primary" onClick={() => setApproving(application)}>
                    Approve
                  </Button>
                  <Button size="sm" onClick={() => setRejecting(application)}>
                    Reject
                  </Button>
                </>
              }
              isExpanded={expandedId === application.id}
              onToggle={() => setExpandedId(expandedId === application.id ? null : application.id)}
            />
          ))
        }
      </QueryState>
      {query.data && <PaginationFooter label="applications" {...list.pagination(query.data.total)} />}
      {approving && <ApproveDialog application={approving} onClose={() => setApproving(null)} />}
      {rejecting && <RejectDialog application={rejecting} onClose={() => setRejecting(null)} />}
    </div>
  )
}
