/*
 * Lays out customer management as four tabs, each with its own summary and panel under one header.
 * The page itself holds the list state and the customer actions and hands them to the list tab, so
 * the header buttons, the summary and the table work on the same state. The linked statement and
 * the dialogs stand outside the tabs, so they don't depend on which one is open.
 */
import { Plus, RefreshCw } from 'lucide-react'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import {
  MarketingRecommendationsView,
  RecommendationsSummary,
} from './analysis/marketing-recommendations-view'
import { RfmAnalysisPanel, RfmSummary } from './analysis/rfm-analysis-panel'
import { CustomerListSummary, CustomerListTab } from './list/customer-list-tab'
import { LinkedStatement } from './list/customer-statement'
import { useCustomerActions } from './list/use-customer-actions'
import { useCustomerList } from './list/use-customer-list'
import { CustomerTiersPanel, TierButtons, TiersSummary } from './tiers/customer-tiers-panel'

/**
 * The values recur in the checks on tab and in the TabPanels below, so a renamed one must change
 * in all of these places.
 */
const TABS = [
  { value: 'list', label: 'Customer List', shortLabel: 'List' },
  { value: 'analytics', label: 'RFM Analytics', shortLabel: 'RFM' },
  { value: 'recommendations', label: 'Recommendations' },
  { value: 'tiers', label: 'Tiers' },
] as const

export default function CustomersPage() {
  const [tab, setTab] = useTabParam(TABS)
  const customers = useCustomerList()
  const actions = useCustomerActions()
  const { isLoading } = customers.query

  // Both buttons wait for the first load of the list. The shorter labels take over on small
  // screens.
  const listButtons = (
    <>
      <Button icon={<RefreshCw />} busy={actions.isSyncing} disabled={isLoading} onClick={actions.sync}>
        <span className="max-sm:hidden">{actions.isSyncing ? 'Syncing...' : 'Sync Stats'}</span>
        <span className="sm:hidden">{actions.isSyncing ? 'Sync...' : 'Sync'}</span>
      </Button>
      {actions.mayAdd && (
        <Button variant="primary" icon={<Plus />} disabled={isLoading} onClick={actions.add}>
          Add Customer
        </Button>
      )}
    </>
  )

  // The header has actions on two tabs only, and those of the tiers need mayChange. The failure
  // notice stands before the panels and not inside one, so a failed action stays visible after a
  // change of tab.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Customer Management"
        className="min-h-9"
        actions={tab === 'list' ? listButtons : tab === 'tiers' && actions.mayChange && <TierButtons />}
      />
      {tab === 'list' && <CustomerListSummary statistics={customers.statistics} />}
      {tab === 'analytics' && <RfmSummary />}
      {tab === 'recommendations' && <RecommendationsSummary />}
      {tab === 'tiers' && <TiersSummary />}
      <Tabs label="Customers" items={TABS} value={tab} onValueChange={setTab}>
        {actions.failure && (
          <Notice tone="danger" onDismiss={actions.dismissFailure}>
            {actions.failure}
          </Notice>
        )}
        <TabPanel value="list">
          <CustomerListTab customers={customers} actions={actions} />
        </TabPanel>
        <TabPanel value="analytics">
          <RfmAnalysisPanel />
        </TabPanel>
        <TabPanel value="recommendations">
          <MarketingRecommendationsView />
        </TabPanel>
        <TabPanel value="tiers">
          <CustomerTiersPanel />
        </TabPanel>
      </Tabs>
      <LinkedStatement />
      {actions.dialogs}
    </div>
  )
}
