/*
 * Shows agency applications in two tabs, pending and reviewed. One query feeds both, and the
 * status of each application decides its tab, so an application moves over once the list is loaded
 * again with its new status. Pending ones are cards that can be decided on, while the rest are a
 * read-only list.
 */
import { useQuery } from '@tanstack/react-query'
import { Inbox } from 'lucide-react'
import { useState } from 'react'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { agencyApplicationsQuery, type FiledApplication } from './agencies-service'
import { ApplicationCard } from './application-card'

/**
 * The value pending is compared by name in the page; the other tab is whatever is left.
 */
const TABS = [
  { value: 'pending', label: 'Pending' },
  { value: 'reviewed', label: 'Reviewed' },
]

/**
 * These small renderers are shared by the table columns and the list's mobile layout, so both show
 * the same content.
 */
const business = (application: FiledApplication) => application.business_name
const email = (application: FiledApplication) => application.applicant_email
/**
 * Used on the reviewed tab, where pending is already filtered out. Any status other than approved
 * therefore gets the danger tone, not just a rejection.
 */
const statusBadge = ({ status }: FiledApplication) => (
  <StatusBadge tone={status === 'approved' ? 'success' : 'danger'}>{status}</StatusBadge>
)

/**
 * Every column is hidden on mobile, because the list gets the same three renderers as its primary,
 * secondary and trailing content.
 */
const COLUMNS: DataListColumn<FiledApplication>[] = [
  {
    key: 'business',
    header: 'Business',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: business,
  },
  { key: 'email', header: 'Applicant email', mobile: 'hidden', cell: email },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
]

/**
 * Expects a list that is already filtered by status, and shows an empty state when nothing is
 * left.
 */
function Pending({ applications }: { applications: FiledApplication[] }) {
  if (applications.length === 0)
    return (
      <EmptyState
        icon={<Inbox />}
        title="No pending applications"
        description="New agency applications will appear here for review."
      />
    )
  // Keyed by application id, so that a slug being typed stays with its own card when another
  // application leaves the list.
  return applications.map((application) => <ApplicationCard key={application.id} application={application} />)
}

export default function AgencyApplicationsPage() {
  const query = useQuery(agencyApplicationsQuery)
  // Held outside the query's content, so the chosen tab outlasts a reload of the list. The single
  // panel below takes this value too and so belongs to whichever tab is selected.
  const [tab, setTab] = useState('pending')
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Agency Applications"
        description={`Businesses applying to run a white-label agency on ${PRODUCT_NAME}.`}
      />
      <QueryState query={query} errorTitle="Load failed">
        {(applications) => (
          <Tabs label="Applications" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value={tab}>
              <div className="flex flex-col gap-4">
                {tab === 'pending' ? (
                  <Pending applications={applications.filter(({ status }) => status === 'pending')} />
                ) : (
                  <ResponsiveDataList
                    label="Reviewed applications"
                    items={applications.filter(({ status }) => status !== 'pending')}
                    rowKey={({ id }) => id}
                    columns={COLUMNS}
                    primary={business}
                    secondary={email}
                    trailing={statusBadge}
                    empty={
                      <EmptyState
                        icon={<Inbox />}
                        title="Nothing reviewed yet"
                        description="Approved and rejected applications will appear here."
                      />
                    }
                  />
                )}
              </div>
            </TabPanel>
          </Tabs>
        )}
      </QueryState>
    </div>
  )
}
