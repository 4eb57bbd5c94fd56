/*
 * Shows who holds each kind of access, one tab per entry of ACCESS_KINDS. A single accessQuery
 * feeds both tabs: its data is keyed by flag, so each tab picks its own list with kind.flag and
 * switching tabs needs no second query. The open tab also decides the wording of the header button
 * and which flag GrantDialog sets. Both dialog and lists go through the access service, whose key
 * ties their writes to this query.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldCheck, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ACCESS_KINDS } from './access-kinds'
import { AccessList } from './access-list'
import { accessQuery } from './access-service'
import { GrantDialog } from './grant-dialog'

export default function AccessControlPage() {
  const query = useQuery(accessQuery)
  const [tab, setTab] = useTabParam(ACCESS_KINDS)
  const [isGranting, setIsGranting] = useState(false)
  // A tab value that matches no kind falls back to the first one, so the button and the dialog
  // always have a kind to work with.
  const open = ACCESS_KINDS.find(({ value }) => value === tab) ?? ACCESS_KINDS[0]
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Access Control"
        description="Manage super admin and developer portal access"
        actions={
          <Button variant="primary" icon={<UserPlus />} onClick={() => setIsGranting(true)}>
            {open.grant}
          </Button>
        }
      />
      <Tabs label="Kind of access" items={ACCESS_KINDS} value={tab} onValueChange={setTab}>
        {ACCESS_KINDS.map((kind) => (
          <TabPanel key={kind.value} value={kind.value}>
            <QueryState
              query={query}
              errorTitle="Failed to load users"
              isEmpty={query.data?.[kind.flag].length === 0}
              empty={
                <EmptyState icon={<ShieldCheck />} title={kind.emptyTitle} description={kind.emptyHelp} />
              }
            >
              {(holders) => <AccessList kind={kind} holders={holders[kind.flag]} />}
            </QueryState>
          </TabPanel>
        ))}
      </Tabs>
      {isGranting && <GrantDialog kind={open} onClose={() => setIsGranting(false)} />}
    </div>
  )
}
