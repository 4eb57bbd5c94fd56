/*
 * Shows the accounting screens of the current store as tabs, under notices that concern them all.
 * The outer component settles which store is meant, so the inner one can run its queries with an
 * id that is known to exist. Queue counts and the opening difference are loaded here rather than
 * in the tabs, because their notices stand above whichever tab is open. Changing the tab loads the
 * counts again, and a refresh marks all of the store's book queries as stale.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { MissingPostings } from '@/shared/reports/missing-postings'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { BOOKS, openingDifferenceQuery, queueCountsQuery } from './accounting-queries'
import { ChartOfAccountsTab } from './chart/chart-of-accounts-tab'
import { JournalEntriesTab } from './journal/journal-entries-tab'
import { GeneralLedgerTab } from './ledger/general-ledger-tab'
import { PostingQueueTab } from './queue/posting-queue-tab'
import { FinancialStatementsTab } from './statements/financial-statements-tab'
import { TrialBalanceTab } from './trial-balance/trial-balance-tab'

/**
 * One list feeds both the tab bar and the panels, so a new tab needs one entry. The value
 * 'transactions' is also compared with and opened by name below, so it can't be renamed here
 * alone.
 */
const TABS = [
  {
    value: 'chart-of-accounts',
    label: 'Chart of Accounts',
    shortLabel: 'Accounts',
    Screen: ChartOfAccountsTab,
  },
  { value: 'journal-entries', label: 'Journal Entries', shortLabel: 'Entries', Screen: JournalEntriesTab },
  { value: 'general-ledger', label: 'General Ledger', shortLabel: 'Ledger', Screen: GeneralLedgerTab },
  { value: 'trial-balance', label: 'Trial Balance', shortLabel: 'Balance', Screen: TrialBalanceTab },
  {
    value: 'financial-reports',
    label: 'Financial Reports',
    shortLabel: 'Reports',
    Screen: FinancialStatementsTab,
  },
  { value: 'transactions', label: 'Sync Status', shortLabel: 'Sync', Screen: PostingQueueTab },
] as const

export default function AccountingPage() {
  const { storeId, isLoading } = useCurrentStore()
  // The store comes before the loading state, so books that are on screen aren't replaced by a
  // skeleton when an id is already known.
  if (storeId) return <Books storeId={storeId} />
  if (isLoading) return <PageSkeleton statCards={0} body="none" showHeaderAction={false} />
  return <EmptyState title="No Store Selected" description="Please select a store to manage accounting." />
}

function Books({ storeId }: { storeId: string }) {
  const [tab, setTab] = useTabParam(TABS)
  const counts = useQuery(queueCountsQuery(storeId))
  const queryClient = useQueryClient()
  const { formatPrice } = useCurrency()
  // Counts as 0 until it is loaded, and also if loading fails, so the warning shows only for a
  // difference that was really read.
  const { data: openingDifference = 0 } = useQuery(openingDifferenceQuery(storeId))
  // Sales are posted in the background, so the counts may have changed since the last tab. Nothing
  // waits for the new ones: the tab changes at once, and the notice follows.
  const open = (next: typeof tab) => {
    setTab(next)
    void counts.refetch()
  }

  // The notice of missing postings is left out on the queue's own tab, which is where its button
  // leads. With 3 pending and 1 processing it gets 4 as waiting; failed ones are given apart. For
  // the opening balances the sign tells the heavier side: 250 reads as debits 250 higher, -250 as
  // credits 250 higher.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="General Ledger & Accounting"
        description="Manage accounts, journal entries, ledgers, trial balance, and financial reports."
      />
      {tab !== 'transactions' && (
        <MissingPostings
          failed={counts.data?.failed ?? 0}
          waiting={(counts.data?.pending ?? 0) + (counts.data?.processing ?? 0)}
          figures="Balances and reports on this page"
          review={
            <Button size="sm" onClick={() => open('transactions')}>
              Review
            </Button>
          }
          isRefreshing={counts.isFetching}
          onRefresh={() => queryClient.invalidateQueries({ queryKey: [storeId, ...BOOKS] })}
        />
      )}
      {openingDifference !== 0 && (
        <Notice tone="warning" title="The two sides of the opening balances differ">
          Their {openingDifference > 0 ? 'debits' : 'credits'} are {formatPrice(Math.abs(openingDifference))}{' '}
          higher, so the trial balance and the balance sheet don't balance.{' '}
          {openingDifference > 0
            ? 'Enter the other side under Chart of Accounts, such as what the owners put in.'
            : 'Lower what the owners put in by that under Chart of Accounts, below 0 if need be: what is owed for goods isn’t theirs.'}
        </Notice>
      )}
      <Tabs label="Accounting" items={TABS} value={tab} onValueChange={open}>
        {TABS.map(({ value, Screen }) => (
          <TabPanel key={value} value={value}>
            <div className="flex flex-col gap-4">
              <Screen />
            </div>
          </TabPanel>
        ))}
      </Tabs>
    </div>
  )
}
