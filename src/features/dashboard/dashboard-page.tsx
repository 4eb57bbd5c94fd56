/*
 * Builds the dashboard page for the current store, and decides what a store sees before its first
 * sale. The chosen range and channel feed the sales and products queries, while the catalog query
 * depends on the store alone. Each of these results becomes a LoadState, which the cards, charts
 * and lists share. The catalog's `hasSold` then chooses between the full set of charts and a
 * reduced view, so the sales charts stay in their loading state until the catalog has answered or
 * failed.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, Package, ShoppingBag, Store, Users } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  type DashboardRange,
  dashboardCatalogQuery,
  dashboardProductsQuery,
  dashboardSalesQuery,
  dashboardWholesaleQuery,
  getDashboardDays,
} from '@/services/reports/dashboard-service'
import type { ReportChannel } from '@/services/reports/report-periods'
import { FirstReviewNotice } from '@/shared/marketplace/first-review-notice'
import { ChannelSelect } from '@/shared/reports/channel-select'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatGrid } from '@/ui/stat-card'
import {
  InventoryHealthChart,
  NewVsReturningCustomersChart,
  OrdersByDayChart,
  OrdersByStatusChart,
  RevenueByCategoryChart,
  RevenueByDayChart,
  RevenueVsExpensesChart,
  TopProductsByRevenueChart,
} from './dashboard-charts'
import { LowStockList, ProductsSoldList } from './dashboard-lists'
import { DashboardStatCard } from './dashboard-stat-card'
import { FirstSteps } from './first-steps'
import { toLoadState } from './load-state'
import { WholesaleSection } from './wholesale-section'

/**
 * `as const` keeps the values literal, so that the select can hand them to setRange as a
 * DashboardRange and not as any string.
 */
const RANGES = [
  { value: 'today', label: 'Today' },
  { value: '7d', label: 'Last 7 days' },
  { value: '30d', label: 'Last 30 days' },
  { value: '3m', label: 'Last 3 months' },
] as const

/**
 * The stat cards show this one even where the query's own error is SALES_FAILED; the charts and
 * lists show the latter with a retry button.
 */
const STATS_FAILED = 'Failed to load stats.'
const SALES_FAILED = 'Failed to load sales data.'

/**
 * Dashboard is mounted only with a store id, so its queries need no case for a missing one. The
 * skeleton covers the time before the stores are known; only after that does a missing id mean
 * that no store is selected.
 */
export default function DashboardPage() {
  const { storeId, isInitialized } = useCurrentStore()
  if (storeId) return <Dashboard storeId={storeId} />
  if (!isInitialized) return <PageSkeleton body="both" />
  return (
    <EmptyState
      icon={<Store />}
      title="No Store Selected"
      description="Please select a store to view your dashboard. You may need to create a store or be assigned to one."
    />
  )
}

function Dashboard({ storeId }: { storeId: string }) {
  const { formatPrice } = useCurrency()
  const [channel, setChannel] = useState<ReportChannel>('both')
  const [range, setRange] = useState<DashboardRange>('today')
  // One object for both queries, so that the figures and charts on the page cover the same days
  // and channel.
  const selection = { range, channel, timeZone: useStoreTimezone() }
  const sales = toLoadState(useQuery(dashboardSalesQuery(storeId, selection)), SALES_FAILED)
  const products = toLoadState(useQuery(dashboardProductsQuery(storeId, selection)), SALES_FAILED)
  // A failure counts as an answer here: the charts are then shown, as nobody can tell whether the
  // store has sold. An empty LoadState has neither data nor error, which the charts take as
  // loading.
  const catalog = toLoadState(useQuery(dashboardCatalogQuery(storeId)), STATS_FAILED)
  // A new store shows its first steps in place of the charts, so these wait until that is known.
  const chartedSales = catalog.data || catalog.error ? sales : {}
  const { mayOpen } = usePermissions()
  // The hook stands to the left of `&&` so that it runs on every render; on the right it could be
  // skipped, which React forbids.
  const sellsWholesale = useB2BEnabled() && mayOpen('/b2b/purchase-orders')
  const { store } = useCurrentStore()
  // While the store isn't loaded this is false, so it is treated as an ordinary shop.
  const isWholesaler = store?.wholesale_only === true
  // Needed only to learn whether a wholesaler has sold by purchase order. The arguments are those
  // of WholesaleSection, so both read the same cached result. For other shops the query is
  // disabled and isn't loading, and the first steps needn't wait for it.
  const wholesale = useQuery({
    ...dashboardWholesaleQuery(storeId, range, selection.timeZone),
    enabled: isWholesaler && sellsWholesale,
  })
  const rangeLabel = RANGES.find(({ value }) => value === range)?.label ?? ''

  // Without a sale, a store gets its inventory if it has wholesale orders, nothing while that is
  // being loaded, and otherwise the first steps. A failed sales query keeps the charts, as they
  // carry the retry button. Boolean() around the product count matters, since React would print a
  // bare 0. The key on ProductsSoldList, such as `7d both`, mounts a fresh list when range or
  // channel changes, so nothing of the old list's state carries over.
  return (
    <div className="flex flex-col gap-6">
      <div className="flex flex-col gap-4">
        <PageHeader
          title="Dashboard"
          actions={
            <>
              <ChannelSelect value={channel} onValueChange={setChannel} />
              <ChoiceSelect label="Date range" options={RANGES} value={range} onValueChange={setRange} />
            </>
          }
        />
        {store?.online_store_enabled !== false && Boolean(catalog.data?.products) && <FirstReviewNotice />}
        {sellsWholesale && <WholesaleSection storeId={storeId} range={range} rangeLabel={rangeLabel} />}
        <StatGrid>
          <DashboardStatCard
            title="Revenue"
            to="/reports"
            icon={<Banknote />}
            caption={rangeLabel}
            value={sales.data && formatPrice(sales.data.totalSales)}
            error={sales.error && STATS_FAILED}
          />
          <DashboardStatCard
            title="Products"
            to="/inventory"
            icon={<Package />}
            caption="Counting each variant"
            value={catalog.data?.products.toLocaleString()}
            error={catalog.error}
          />
          <DashboardStatCard
            title="Customers"
            to="/customers"
            icon={<Users />}
            caption="All time"
            value={catalog.data?.customers.toLocaleString()}
            error={catalog.error}
          />
          <DashboardStatCard
            title="Total Items Sold"
            to="/sales/sold-items"
            icon={<ShoppingBag />}
            caption={rangeLabel}
            value={products.data?.totalItemsSold.toLocaleString()}
            error={products.error && STATS_FAILED}
          />
        </StatGrid>
      </div>
      {catalog.data && !catalog.data.hasSold && !sales.error ? (
        wholesale.data?.hasSold ? (
          <Section title="Inventory">
            <InventoryHealthChart load={catalog} className="lg:col-span-2" />
            <div className="lg:col-span-4">
              <LowStockList load={catalog} />
            </div>
          </Section>
        ) : (
          !wholesale.isLoading && (
            <FirstSteps hasProducts={catalog.data.products > 0} isWholesaler={isWholesaler} />
          )
        )
      ) : (
        <>
          <Section title="Sales & Orders">
            <OrdersByDayChart load={chartedSales} className="lg:col-span-3" />
            <RevenueByDayChart load={chartedSales} className="lg:col-span-3" />
            <OrdersByStatusChart
              load={chartedSales}
              days={getDashboardDays(range, selection.timeZone)}
              className="lg:col-span-2"
            />
            <TopProductsByRevenueChart load={products} className="lg:col-span-4" />
          </Section>
          <Section title="Customers & Catalog">
            <NewVsReturningCustomersChart load={chartedSales} className="lg:col-span-3" />
            <RevenueByCategoryChart load={products} className="lg:col-span-3" />
          </Section>
          <Section title="Inventory & Finance">
            <InventoryHealthChart load={catalog} className="lg:col-span-2" />
            <RevenueVsExpensesChart load={chartedSales} className="lg:col-span-4" />
          </Section>
          <Section title="Details">
            <div className="col-span-full grid items-start gap-3 lg:grid-cols-2">
              <ProductsSoldList key={`${range} ${channel}`} load={products} range={range} />
              <LowStockList load={catalog} />
            </div>
          </Section>
        </>
      )}
    </div>
  )
}

/**
 * On large screens the grid has six columns, and the children set their own spans: 3 + 3 or 2 + 4
 * fill a row. Below that they stack in one column.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <h2 className="font-semibold text-base text-ink tracking-tight">{title}</h2>
      <div className="grid grid-cols-1 gap-3 lg:grid-cols-6">{children}</div>
    </section>
  )
}
