/*
 * Lays out the shopping page: a header with a refresh button, four summary figures and four tabs.
 * The summary query gates the whole page, so neither the header nor a tab appears until it has
 * loaded. The tabs for checkouts, carts and wishlists then load their own data, while the
 * analytics tab receives the summary already fetched here.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { AnalyticsTab } from './analytics-tab'
import { CartsTab, CheckoutsTab, WishlistsTab } from './shopper-tabs'
import { summaryQuery } from './shopping-carts-service'

/**
 * Each value must match the value of a TabPanel below, or choosing that tab shows no panel. `as
 * const` keeps the values as literal types, so the comparison with 'analytics' is checked by the
 * compiler.
 */
const TABS = [
  { value: 'checkouts', label: 'Abandoned Checkouts', shortLabel: 'Checkouts' },
  { value: 'carts', label: 'Shopping Carts', shortLabel: 'Carts' },
  { value: 'wishlists', label: 'Wishlists' },
  { value: 'analytics', label: 'Analytics' },
] as const

export default function ShoppingManagementPage() {
  const storeId = useStoreId()
  const queryClient = useQueryClient()
  // Its isFetching flag also drives the refresh button, which therefore shows busy for the summary
  // alone and may settle while a tab is still loading.
  const query = useQuery(summaryQuery(storeId))
  const [tab, setTab] = useTabParam(TABS)
  // Matches by key prefix, so it covers the summary and the lists in the tabs. Queries in use
  // refetch immediately, and the others are marked stale and load again when next used.
  const refresh = () => queryClient.invalidateQueries({ queryKey: [storeId, 'shopping'] })
  return (
    <QueryState
      query={query}
      loading={<PageSkeleton statCards={4} body="table" />}
      pageTitle="Shopping Management"
      errorTitle="Failed to load shopping data"
    >
      {(summary) => (
        <div className="flex flex-col gap-4">
          <PageHeader
            title="Shopping Management"
            actions={
              <Button icon={<RefreshCw />} busy={query.isFetching} onClick={refresh}>
                Refresh
              </Button>
            }
          />
          {tab !== 'analytics' && (
            <StatGrid>
              <StatCard
                label="Abandoned Checkouts"
                value={summary.abandonedCheckouts}
                detail="Reserved but unpaid"
              />
              <StatCard label="Abandoned Carts" value={summary.abandonedCarts} detail="Inactive 24h+" />
              <StatCard label="Active Carts" value={summary.activeCarts} detail="Active today" />
              <StatCard label="Wishlist Items" value={summary.totalWishlists} detail="Saved for later" />
            </StatGrid>
          )}
          <Tabs label="Shopping" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value="checkouts">
              <CheckoutsTab />
            </TabPanel>
            <TabPanel value="carts">
              <CartsTab />
            </TabPanel>
            <TabPanel value="wishlists">
              <WishlistsTab />
            </TabPanel>
            <TabPanel value="analytics">
              <AnalyticsTab summary={summary} />
            </TabPanel>
          </Tabs>
        </div>
      )}
    </QueryState>
  )
}
