/*
 * Loads the store's collection summary and, once it has arrived, shows the receivables screen
 * built from it. The same summary feeds the figure cards and the analytics tab, while the list and
 * the invoice settings are rendered without it. The chosen tab comes from `useTabParam`, and one
 * piece of local state says which creation dialog is open. Permissions decide whether the buttons
 * for adding collections and types appear at all.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartColumn, HandCoins, Plus, Settings, Tags } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { type CollectionSummary, collectionSummaryQuery } from '@/services/receivables/receivables-service'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button, buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CollectionAnalytics } from './collection-analytics'
import { CollectionsTab } from './collections-tab'
import { CollectionFormModal } from './editor/collection-form-modal'
import { CollectionTypeFormModal } from './editor/collection-type-form-modal'
import { InvoiceSettingsScreen } from './settings/invoice-settings-screen'

/**
 * `as const` keeps each `value` a literal type. The values must match the `TabPanel` values and
 * the `tab === 'collections'` test below, or a tab would have no contents.
 */
const TABS = [
  { value: 'collections', label: 'Collections', shortLabel: 'List', icon: <HandCoins aria-hidden="true" /> },
  { value: 'metrics', label: 'Analytics', icon: <ChartColumn aria-hidden="true" /> },
  {
    value: 'invoice-settings',
    label: 'Invoice settings',
    shortLabel: 'Invoice',
    icon: <Settings aria-hidden="true" />,
  },
] as const

export default function CollectionsPage() {
  const query = useQuery(collectionSummaryQuery(useStoreId()))
  const [tab, setTab] = useTabParam(TABS)
  // One value rather than two flags, so the collection dialog and the type dialog can't be open
  // together. Null means neither, and closing unmounts the dialog, so whatever state it holds
  // itself is gone at the next opening.
  const [adding, setAdding] = useState<'collection' | 'type' | null>(null)
  const close = () => setAdding(null)
  const { mayDo, mayOpen } = usePermissions()
  const mayChange = mayDo('change_receivables')
  // The hook stands to the left of `&&` so that it runs on every render. With the operands
  // swapped, it would be skipped for users who may not open the wholesale invoices, which breaks
  // React's rule that hooks run in a constant order.
  const sellsWholesale = useB2BEnabled() && mayOpen('/b2b/invoices')
  // Built once and used twice: in the page header, and by `CollectionsTab` as the first step
  // offered when the list is empty. It is `false` for users who may not change receivables, so
  // whoever receives it must cope with having no button.
  const addButton = mayChange && (
    <Button variant="primary" icon={<Plus />} onClick={() => setAdding('collection')}>
      <span>
        Add<span className="max-sm:hidden"> Collection</span>
      </span>
    </Button>
  )
  return (
    <QueryState
      query={query}
      loading={<PageSkeleton statCards={4} />}
      pageTitle="Collections"
      errorTitle="Failed to load data. Please try again."
    >
      {(summary) => (
        <div className="flex flex-col gap-4">
          <PageHeader
            title="Collections"
            actions={
              mayChange && (
                <>
                  <Button icon={<Tags />} title="Manage Collection Types" onClick={() => setAdding('type')}>
                    <span>
                      <span className="sm:hidden">Collection </span>Types
                    </span>
                  </Button>
                  {addButton}
                </>
              )
            }
          />
          {tab === 'collections' && <Figures summary={summary} />}
          {sellsWholesale && (
            <Notice
              action={
                <Link to="/b2b/invoices" className={buttonStyles({ size: 'sm' })}>
                  Wholesale invoices
                </Link>
              }
            >
              What wholesale buyers owe isn’t counted on this page.
            </Notice>
          )}
          <Tabs label="Collections" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value="collections">
              <CollectionsTab addButton={addButton} />
            </TabPanel>
            <TabPanel value="metrics">
              <CollectionAnalytics summary={summary} />
            </TabPanel>
            <TabPanel value="invoice-settings" keepsContents>
              <InvoiceSettingsScreen />
            </TabPanel>
          </Tabs>
          {adding === 'collection' && <CollectionFormModal onClose={close} />}
          {adding === 'type' && <CollectionTypeFormModal onClose={close} />}
        </div>
      )}
    </QueryState>
  )
}

/**
 * Shows the summary as four cards, above the tabs and only while the list tab is open. Partly paid
 * collections count as pending here, but overdue ones have a card of their own: with 300 pending,
 * 200 partial and 50 overdue, the first card says 500 and the second 50, in the danger tone. At
 * zero overdue that tone is dropped.
 */
function Figures({ summary }: { summary: CollectionSummary }) {
  const { formatPrice } = useCurrency()
  const { pending, partial, overdue } = summary.by_status
  return (
    <StatGrid>
      <StatCard
        label="Pending Collections"
        value={formatPrice(pending + partial)}
        detail="Requires follow-up"
      />
      <StatCard
        label="Overdue Amount"
        value={formatPrice(overdue)}
        detail="Past due date"
        tone={overdue > 0 ? 'danger' : undefined}
      />
      <StatCard
        label="Collected Amount"
        value={formatPrice(summary.collected)}
        detail="All payments received"
      />
      <StatCard
        label="Active Customers"
        value={summary.active_customers.toLocaleString()}
        detail="With pending collections"
      />
    </StatGrid>
  )
}
