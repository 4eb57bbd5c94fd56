/*
 * Lays out the support settings: a heading with actions, a tab of requests, a tab of recently
 * deleted items and the dialog for a new request. It owns the ticket query and passes it down, so
 * the refresh button and the list share one result. The dialog sits outside the tabs, so switching
 * tabs does not unmount it and lose a draft.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { TabPanel, Tabs } from '@/ui/tabs'
import { toastError } from '@/ui/toast'
import { SectionHeading } from '../section-heading'
import { DeletedItemsTab } from './deleted-items-tab'
import { NewRequestDialog } from './new-request-dialog'
import { REQUESTS_LOAD_ERROR, RequestsTab } from './requests-tab'
import { supportTicketsQuery } from './support-service'

const TABS = [
  { value: 'requests', label: 'My requests' },
  { value: 'deleted', label: 'Recently deleted' },
]

export function SupportSection() {
  const tickets = useQuery(supportTicketsQuery(useStoreId()))
  const [tab, setTab] = useState('requests')
  // Set from two places: the button in the heading and the one in the empty list.
  const [isWriting, setIsWriting] = useState(false)

  // Compared with false on purpose: while the tickets are loading or failed to load, is_read is
  // undefined, and neither the warning nor the disabled button should appear.
  const isUnread = tickets.data?.is_read === false

  const refresh = async () => {
    // React Query's refetch resolves with a result even when the request fails, unless told to
    // throw, so the error is read from the result and not caught.
    if ((await tickets.refetch()).isError) toastError(REQUESTS_LOAD_ERROR)
  }

  return (
    <div className="flex flex-col gap-4">
      <SectionHeading
        title="Support"
        description="Get help from our support team and track your requests."
        actions={
          <>
            <Button icon={<RefreshCw />} busy={tickets.isRefetching} onClick={refresh}>
              Refresh
            </Button>
            <Button variant="primary" icon={<Plus />} disabled={isUnread} onClick={() => setIsWriting(true)}>
              New request
            </Button>
          </>
        }
      />
      {isUnread && (
        <Notice tone="warning" title="Nobody reads support requests yet">
          Whoever runs this installation has to set a support address first.
        </Notice>
      )}
      <Tabs label="Support" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="requests" keepsContents>
          <RequestsTab query={tickets} onNewRequest={() => setIsWriting(true)} />
        </TabPanel>
        <TabPanel value="deleted">
          <DeletedItemsTab />
        </TabPanel>
      </Tabs>
      <NewRequestDialog isOpen={isWriting} onClose={() => setIsWriting(false)} />
    </div>
  )
}
