/*
 * Shows the agency's support area in two tabs, one for merchants' tickets and one for the agency's
 * own requests. The page loads the merchant tickets and holds their search, filter and paging
 * state, while `OwnTickets` runs its own query. The dialog for a new request also lives here,
 * because both the page header and the empty state of `OwnTickets` open it.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useAgency } from '../use-agency'
import { MerchantTickets, TicketCounters } from './merchant-tickets'
import { NewAgencySupportRequestDialog } from './new-agency-support-request-dialog'
import { OwnTickets } from './own-tickets'
import { merchantTicketsQuery } from './support-service'

const AGENCY_SUPPORT_PAGE_SIZE = 15

const TABS = [
  { value: 'merchants', label: 'My merchants' },
  { value: 'own', label: 'My requests' },
]

export default function AgencySupportPage() {
  const { agency } = useAgency()
  const query = useQuery(merchantTicketsQuery(agency.id))
  // Kept on the page rather than in `MerchantTickets`, which unmounts when the other tab is
  // chosen; the search and filter survive the switch. The initial `all` has to be one of the
  // filter values defined there, or no ticket would match.
  const list = useListState({ filters: { search: '', filter: 'all' }, pageSize: AGENCY_SUPPORT_PAGE_SIZE })
  const [tab, setTab] = useState('merchants')
  const [isComposing, setIsComposing] = useState(false)
  // Stands after the hooks, since React needs them all to run on every render. A failed load is no
  // longer pending, so it passes this line and `QueryState` shows the error.
  if (query.isPending) return <PageSkeleton statCards={3} body="table" />
  // Also decides whether the header carries its New request button.
  const showsOwn = tab === 'own'
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Support"
        description={`Requests from your merchants, and your own requests to ${PRODUCT_NAME}.`}
        actions={
          showsOwn && (
            <Button variant="primary" icon={<Plus />} onClick={() => setIsComposing(true)}>
              New request
            </Button>
          )
        }
      />
      <Tabs label="Whose requests" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value={tab}>
          {showsOwn ? (
            <OwnTickets agencyId={agency.id} onNewRequest={() => setIsComposing(true)} />
          ) : (
            <QueryState query={query} errorTitle="Could not load support requests" errorDescription="">
              {(tickets) => (
                <div className="flex flex-col gap-4">
                  <TicketCounters tickets={tickets} />
                  <MerchantTickets tickets={tickets} list={list} />
                </div>
              )}
            </QueryState>
          )}
        </TabPanel>
      </Tabs>
      {isComposing && <NewAgencySupportRequestDialog onClose={() => setIsComposing(false)} />}
    </div>
  )
}
