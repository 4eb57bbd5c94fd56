/*
 * Lists an agency's merchants and its open invitations in two tabs, below the card for inviting
 * another merchant. Both queries must have succeeded before the lists appear. Searching then
 * happens in the browser over the loaded rows, with one search text and one page number shared by
 * the tabs. Only the invite card is locked for members; the lists stay outside the lock, so
 * everybody can search, page and reload them.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail, Store } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type AgencyInvitation, agencyInvitationsQuery } from '@/services/agencies/agency-service'
import { FROM_LIST } from '@/shared/lists/back-to-list'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { InviteMerchantCard } from './invite-merchant-card'
import { agencyClientsQuery, type ListedClient } from './merchants-service'

const TABS = [
  { value: 'merchants', label: 'Merchants' },
  { value: 'invites', label: 'Pending invitations' },
]

const merchantLink = ({ id, name }: ListedClient) => (
  <Link
    to={`/agency/clients/${id}`}
    {...FROM_LIST}
    className="focus-ring tap-around relative rounded-sm font-medium text-ink hover:underline"
  >
    {name}
  </Link>
)

/**
 * The order decides. Archived wins over suspended, and suspended wins over the store: a suspended
 * merchant without a store reads "Suspended", not "Awaiting accept". Only when neither applies
 * does store_id tell a merchant who has joined from one who has not.
 */
function statusBadge({ status, store_id, is_suspended }: ListedClient) {
  if (status === 'archived') return <StatusBadge>Archived</StatusBadge>
  if (is_suspended) return <StatusBadge tone="danger">Suspended</StatusBadge>
  return store_id ? (
    <StatusBadge tone="success">Active</StatusBadge>
  ) : (
    <StatusBadge tone="warning">Awaiting accept</StatusBadge>
  )
}

const emailCell = ({ email }: AgencyInvitation) => (
  <span className="flex items-center gap-2 text-ink">
    <Mail aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
    {email}
  </span>
)

function Lists({ clients, pending }: { clients: ListedClient[]; pending: AgencyInvitation[] }) {
  const timeZone = useStoreTimezone()
  const [tab, setTab] = useState('merchants')
  // One state serves both tabs, so a search for "ann" typed under merchants also filters the
  // invitations after a switch.
  const list = useListState({ filters: { search: '' }, pageSize: 50, isKept: true })
  const { search } = list.filters
  // Filtering comes before paging, so a match is found on whichever page it would have stood. With
  // 120 merchants and 60 matches, the first page holds 50 and the second 10.
  const foundClients = clients.filter(({ name, contact_email }) =>
    matchesSearch([name, contact_email], search),
  )
  const foundInvitations = pending.filter(({ email }) => matchesSearch([email], search))
  // Dates are written in the store's time zone; an invitation without an end shows a dash.
  const expiry = ({ expires_at }: AgencyInvitation) =>
    expires_at ? formatStoreDate(expires_at, timeZone) : '—'
  const showsMerchants = tab === 'merchants'
  // The footer needs the count after filtering and for the open tab; the full count would offer
  // pages that have no rows.
  const matchCount = showsMerchants ? foundClients.length : foundInvitations.length
  // The search field depends on both lists together: with no merchants and two invitations it is
  // shown on either tab. The empty texts look at the unfiltered list of their own tab, to tell
  // "nothing matches" from "nothing there yet".
  return (
    <Tabs
      label="Merchants and invitations"
      items={TABS}
      value={tab}
      onValueChange={(next) => {
        setTab(next)
        // The page number is shared: from page 3 of the merchants, a switch to ten invitations
        // would otherwise ask for a page beyond their end.
        list.setPage(1)
      }}
    >
      <TabPanel value={tab}>
        <div ref={list.topRef} className="flex flex-col gap-4">
          {clients.length + pending.length > 0 && (
            <SearchField
              label="Search"
              placeholder={showsMerchants ? 'Search merchants...' : 'Search by email...'}
              value={search}
              onValueChange={(text) => list.setFilters({ search: text })}
            />
          )}
          {showsMerchants ? (
            <ResponsiveDataList
              label="Merchants"
              items={list.pageOf(foundClients)}
              rowKey={({ id }) => id}
              columns={[
                { key: 'merchant', header: 'Merchant', mobile: 'hidden', cell: merchantLink },
                {
                  key: 'email',
                  header: 'Email',
                  mobile: 'hidden',
                  // The columns are all hidden on mobile, where primary, secondary and trailing
                  // show the same name, email and badge. A column added here needs a place there
                  // too if phones are to show it.
                  cell: ({ contact_email }) => contact_email,
                },
                { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
              ]}
              primary={merchantLink}
              secondary={({ contact_email }) => contact_email}
              trailing={statusBadge}
              empty={
                <EmptyState
                  icon={<Store />}
                  title={
                    clients.length
                      ? 'No merchants match your search.'
                      : 'No merchants yet — send your first invitation above.'
                  }
                />
              }
            />
          ) : (
            <ResponsiveDataList
              label="Pending invitations"
              items={list.pageOf(foundInvitations)}
              rowKey={({ id }) => id}
              columns={[
                { key: 'email', header: 'Email', mobile: 'hidden', cell: emailCell },
                { key: 'expires', header: 'Expires', mobile: 'hidden', cell: expiry },
              ]}
              primary={({ email }) => email}
              secondary={(invitation) => `expires ${expiry(invitation)}`}
              empty={
                <EmptyState
                  icon={<Mail />}
                  title={
                    pending.length
                      ? 'No invitations match your search.'
                      : 'No invitations are waiting for an answer.'
                  }
                />
              }
            />
          )}
          <PaginationFooter
            {...list.pagination(matchCount)}
            label={showsMerchants ? 'merchants' : 'invitations'}
          />
        </div>
      </TabPanel>
    </Tabs>
  )
}

export default function AgencyMerchantsPage() {
  const { agency } = useAgency()
  // Neither query waits for the other; only their display is nested.
  const clients = useQuery(agencyClientsQuery(agency.id))
  const invitations = useQuery(agencyInvitationsQuery(agency.id, 'client'))
  // A failure of either query replaces both tabs, under the same title. The filter drops
  // invitations that were accepted or revoked but does not look at expires_at, so one whose date
  // has passed is not removed here.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Merchants"
        description="Invite merchants onto your platform, and see who has yet to accept."
      />
      <ManagersOnly>
        <InviteMerchantCard agencyId={agency.id} />
      </ManagersOnly>
      <QueryState query={invitations} errorTitle="Could not load your merchants">
        {(invited) => (
          <QueryState query={clients} errorTitle="Could not load your merchants">
            {(rows) => (
              <Lists
                clients={rows}
                pending={invited.filter(({ accepted_at, status }) => !accepted_at && status !== 'revoked')}
              />
            )}
          </QueryState>
        )}
      </QueryState>
    </div>
  )
}
