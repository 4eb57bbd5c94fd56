/*
 * Puts the application queue and the client list behind two tabs on one page. The selected tab
 * comes from useTabParam, and each panel does its own loading.
 */
import { useTabParam } from '@/shared/lists/use-tab-param'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ClientList } from './client-list'
import { ReviewQueue } from './review-queue'

/**
 * The values must match those of the TabPanel elements below, and the literal types kept by "as
 * const" let the hook and the tabs share them.
 */
const TABS = [
  { value: 'queue', label: 'Review Queue' },
  { value: 'clients', label: 'Active Clients' },
] as const

export default function DeveloperApplicationsPage() {
  const [tab, setTab] = useTabParam(TABS)
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Developer Applications"
        description="Review OAuth app requests and manage registered clients."
      />
      <Tabs label="Developer applications" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="queue">
          <ReviewQueue />
        </TabPanel>
        <TabPanel value="clients">
          <ClientList />
        </TabPanel>
      </Tabs>
    </div>
  )
}
