/*
 * Shows a buyer's people and branches as two tabs of one dialog. A single query loads the
 * organisation, and its result is spread into both tabs, so they work from the same data. The
 * footer has nothing to save and only closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { type B2BBuyerAccount, customerLabel, organisationQuery } from '@/services/wholesale/buyers-service'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { TabPanel, Tabs } from '@/ui/tabs'
import { BranchesTab } from './branches-tab'
import { PeopleTab } from './people-tab'

/**
 * The values must match those of the `TabPanel`s and the union type of the `tab` state; "Branches"
 * goes under the value `units`.
 */
const TABS = [
  { value: 'people', label: 'People' },
  { value: 'units', label: 'Branches' },
] as const

export function BuyerOrganisationModal({
  account,
  onClose,
}: {
  account: B2BBuyerAccount
  onClose: () => void
}) {
  const query = useQuery(organisationQuery(useStoreId(), account.id))
  // Local state, so the dialog starts on People each time it is mounted. `keepsContents` is set on
  // both panels, whose tabs can hold half-filled forms.
  const [tab, setTab] = useState<'people' | 'units'>('people')
  return (
    <Dialog
      size="xl"
      title={customerLabel(account)}
      description="Who orders for this buyer, and out of which branch."
      onClose={onClose}
      footer={<Button onClick={onClose}>Done</Button>}
    >
      <QueryState query={query} errorTitle="Could not load this organisation">
        {(organisation) => (
          <Tabs label="Organisation" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value="people" keepsContents>
              <PeopleTab account={account} {...organisation} />
            </TabPanel>
            <TabPanel value="units" keepsContents>
              <BranchesTab account={account} {...organisation} />
            </TabPanel>
          </Tabs>
        )}
      </QueryState>
    </Dialog>
  )
}
