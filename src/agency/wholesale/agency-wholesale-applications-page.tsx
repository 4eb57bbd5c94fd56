/*
 * Shows the wholesale applications addressed to the agency, split into tabs by stage. A single
 * query loads them all, and the tab and the page are then applied in the browser, in that order.
 * Opening a row puts it into state, which mounts the review dialog. The messages tab is different:
 * it replaces the list with a component that runs its own query.
 */
import { useQuery } from '@tanstack/react-query'
import { Building2, Eye } from 'lucide-react'
import { useState } from 'react'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useAgency } from '../use-agency'
import { ApplicantNoticesTab } from './applicant-notices-tab'
import { applicationStatus } from './application-status'
import { type SupplierApplication, supplierApplicationsQuery } from './applications-service'
import { SupplierApplicationReviewDialog } from './supplier-application-review-dialog'

/**
 * Counts rows after the tab filter: 30 matching applications make pages of 12, 12 and 6.
 */
const WHOLESALE_APPLICATIONS_PAGE_SIZE = 12

/**
 * The stage values must equal the tab that applicationStatus gives for a status, or their
 * applications would appear only under "All". The values "messages" and "all" are no stages and
 * are handled separately in the component.
 */
const WHOLESALE_APPLICATION_TABS = [
  { value: 'agency_review', label: 'To review' },
  { value: 'pending_platform', label: 'With Merovant' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Declined' },
  { value: 'messages', label: 'Messages to send' },
  { value: 'all', label: 'All' },
]

/**
 * Takes the label and tone from the same function that the tab filter uses, so a badge and the tab
 * it appears under come from one mapping.
 */
function statusBadge({ status }: SupplierApplication) {
  const { label, tone } = applicationStatus(status)
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}

/**
 * Business, contact and status are hidden on mobile because the list also receives them as
 * primary, secondary and trailing. The country has no such place and is marked as meta instead.
 */
const COLUMNS: DataListColumn<SupplierApplication>[] = [
  {
    key: 'business',
    header: 'Business',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: (row) => row.business_name,
  },
  { key: 'contact', header: 'Contact', mobile: 'hidden', cell: (row) => row.applicant_email },
  { key: 'country', header: 'Country', mobile: 'meta', cell: ({ country }) => country || '—' },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
]

export default function AgencyWholesaleApplicationsPage() {
  // Loads every stage at once, so switching between tabs only filters what is already there.
  const query = useQuery(supplierApplicationsQuery(useAgency().agency.id))
  // The initial tab must be one of the values above. It lives in the list state together with the
  // page, as both decide which rows are visible.
  const list = useListState({ filters: { tab: 'agency_review' }, pageSize: WHOLESALE_APPLICATIONS_PAGE_SIZE })
  // Keeps the row itself and not its id, so the dialog works with the application as it was when
  // clicked.
  const [open, setOpen] = useState<SupplierApplication | null>(null)
  const { tab } = list.filters
  // Data is undefined until the first load, hence the empty fallback. This filtered list, not the
  // query's data, decides whether the tab is empty: with five approved applications and none to
  // review, the first tab says "No applications at this stage" and not "No applications yet". The
  // footer also gets the filtered count, so that its pages match the rows shown.
  const shownApplications = (query.data ?? []).filter(
    ({ status }) => tab === 'all' || applicationStatus(status).tab === tab,
  )
  return (
    <div ref={list.topRef} className="flex flex-col gap-4">
      <PageHeader
        title="Wholesale applications"
        description="Businesses applying to sell wholesale through you. Collect the required details however suits you, review them here, and send your recommendation to Merovant for verification."
      />
      <Tabs
        label="Applications"
        items={WHOLESALE_APPLICATION_TABS}
        value={tab}
        onValueChange={(next) => list.setFilters({ tab: next })}
      >
        <TabPanel key={tab} value={tab}>
          {tab === 'messages' ? (
            <ApplicantNoticesTab />
          ) : (
            <QueryState
              query={query}
              errorTitle="Failed to load applications"
              isEmpty={!shownApplications.length}
              empty={
                <EmptyState
                  icon={<Building2 />}
                  title={query.data?.length ? 'No applications at this stage' : 'No applications yet'}
                  description={
                    query.data?.length ? undefined : 'Applications you receive appear here for review.'
                  }
                />
              }
            >
              {() => (
                <div className="flex flex-col gap-4">
                  <ResponsiveDataList
                    label="Applications"
                    items={list.pageOf(shownApplications)}
                    rowKey={({ id }) => id}
                    columns={COLUMNS}
                    primary={(row) => row.business_name}
                    secondary={(row) => row.applicant_email}
                    trailing={statusBadge}
                    onRowClick={setOpen}
                    actionsHeader="Actions"
                    actions={(row) => (
                      <IconButton label="Review" icon={<Eye />} onClick={() => setOpen(row)} />
                    )}
                  />
                  <PaginationFooter {...list.pagination(shownApplications.length)} label="applications" />
                </div>
              )}
            </QueryState>
          )}
        </TabPanel>
      </Tabs>
      {open && <SupplierApplicationReviewDialog application={open} onClose={() => setOpen(null)} />}
    </div>
  )
}
