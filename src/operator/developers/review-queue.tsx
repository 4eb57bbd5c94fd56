import { useQuery } from '@tanstack/react-query'
import { Inbox } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ConnectApplication } from '@/services/connect/records'
import { ApplicationCard } from '@/shared/connect/application-card'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Select } from '@/ui/select'
import { ApproveDialog } from './approve-dialog'
import { RejectDialog } from './reject-dialog'
import { applicationsQuery } from './review-service'

const STATUSES = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: '', label: 'All' },
]

export function ReviewQueue() {
  const timeZone = useStoreTimezone()
  const [status, setStatus] = useState('pending')
  const query = useQuery(applicationsQuery(status))
  const [expandedId, setExpandedId] = useState<string | null>(null)
  const [approving, setApproving] = useState<ConnectApplication | null>(null)
  const [rejecting, setRejecting] = useState<ConnectApplication | null>(null)
  return (
    <div className="flex flex-col gap-3">
      <div className="w-44">
        <Select aria-label="Status" options={STATUSES} value={status} onValueChange={setStatus} />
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
        {(applications) =>
          applications.map((application) => (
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
      {approving && <ApproveDialog application={approving} onClose={() => setApproving(null)} />}
      {rejecting && <RejectDialog application={rejecting} onClose={() => setRejecting(null)} />}
    </div>
  )
}
