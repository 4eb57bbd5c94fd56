/*
 * Lists the agencies and opens a dialog for the chosen one, with its go-live panel and, while an
 * owner is still awaited, a form for the invitation. The overview query feeds both the list and
 * the dialog. The clicked row is kept in state, but the awaited owner is looked up again in the
 * current query data, so a refetch can change the dialog while it is open.
 */
import { useQuery } from '@tanstack/react-query'
import { Briefcase } from 'lucide-react'
import { useState } from 'react'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { includedAddress } from '@/services/agencies/agency-service'
import { AgencyGoLivePanel } from '@/shared/agencies/agency-go-live-panel'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { type AgencyOverviewRow, agenciesOverviewQuery } from './agencies-service'
import { OwnerInvitationForm } from './owner-invitation-form'

/**
 * The badge appears for any status but active, so an ordinary agency shows just its name. Used in
 * the table cell and as the primary content on mobile.
 */
const heading = ({ name, status }: AgencyOverviewRow) => (
  <span className="flex flex-wrap items-center gap-2 font-medium text-ink">
    {name}
    {status !== 'active' && <Badge tone="danger">{status}</Badge>}
  </span>
)

const COLUMNS: DataListColumn<AgencyOverviewRow>[] = [
  {
    key: 'agency',
    header: 'Agency',
    mobile: 'hidden',
    cell: (agency) => (
      <>
        {heading(agency)}
        <p className="text-xs">{includedAddress(agency)}</p>
      </>
    ),
  },
  {
    key: 'products',
    header: 'Products',
    // An agency may resell both products, one or neither. Neither is spelled out in words, so that
    // the cell is not left empty.
    cell: ({ resells_quarro, resells_logistics }) => (
      <span className="inline-flex gap-1.5">
        {resells_quarro && <Badge tone="brand">Quarro</Badge>}
        {resells_logistics && <Badge tone="brand">Logistics</Badge>}
        {!resells_quarro && !resells_logistics && <span className="text-ink-faint">Base platform only</span>}
      </span>
    ),
  },
  { key: 'stores', header: 'Stores', numeric: true, cell: ({ active_stores }) => active_stores },
  { key: 'merchants', header: 'Merchants', numeric: true, cell: ({ client_count }) => client_count },
]

export default function OperatorAgenciesPage() {
  const query = useQuery(agenciesOverviewQuery)
  // A copy of the row as it was when clicked, or null while the dialog is closed. The dialog's
  // title and the agency id come from this copy and do not follow later refetches.
  const [open, setOpen] = useState<AgencyOverviewRow | null>(null)
  // Found by id in the latest data. It is undefined when no dialog is open or the agency is no
  // longer listed, and the loose null check below hides the invitation form for undefined and null
  // alike. The address is also the form's key, so a changed address starts the form afresh instead
  // of keeping the old text.
  const awaitedOwner = query.data?.find(({ id }) => id === open?.id)?.awaited_owner
  return (
    <div className="flex flex-col gap-4">
      <PageHeader title="Agencies" description={`White-label agencies operating on ${PRODUCT_NAME}.`} />
      <QueryState
        query={query}
        errorTitle="Could not load the agencies"
        empty={
          <EmptyState
            icon={<Briefcase />}
            title="No agencies yet"
            description="White-label agencies will appear here once they are approved."
          />
        }
      >
        {(agencies) => (
          <ResponsiveDataList
            label="Agencies"
            items={agencies}
            rowKey={({ id }) => id}
            columns={COLUMNS}
            primary={heading}
            secondary={includedAddress}
            actions={(agency) => (
              <Button
                size="sm"
                className={agency.status === 'active' ? undefined : 'text-warning-ink'}
                onClick={() => setOpen(agency)}
              >
                {agency.status === 'active' ? 'Readiness' : 'Review & go live'}
              </Button>
            )}
          />
        )}
      </QueryState>
      {open && (
        <Dialog title={open.name} size="lg" onClose={() => setOpen(null)}>
          {awaitedOwner != null && (
            <OwnerInvitationForm key={awaitedOwner} agencyId={open.id} email={awaitedOwner} />
          )}
          <AgencyGoLivePanel agencyId={open.id} canGoLive onWentLive={() => void query.refetch()} />
        </Dialog>
      )}
    </div>
  )
}
