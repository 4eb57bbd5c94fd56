/*
 * Shows the wholesale figures and a chart of purchase orders by day, for stores that have such
 * orders. One query for the store, range and time zone feeds the four cards and the chart. The
 * section stays hidden until that query brings a sale or fails.
 */
import { useQuery } from '@tanstack/react-query'
import { ClipboardCheck, HandCoins, ReceiptText, Truck } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type DashboardRange, dashboardWholesaleQuery } from '@/services/reports/dashboard-service'
import { StatGrid } from '@/ui/stat-card'
import { WholesaleByDayChart } from './dashboard-charts'
import { DashboardStatCard } from './dashboard-stat-card'
import { toLoadState } from './load-state'

interface WholesaleSectionProps {
  storeId: string
  range: DashboardRange
  rangeLabel: string
}

/**
 * Purchase orders are no sales of the till or the storefront, so the other figures leave them out. A shop that only buys
 * in a wholesale network has none.
 */
export function WholesaleSection({ storeId, range, rangeLabel }: WholesaleSectionProps) {
  const { formatPrice } = useCurrency()
  const query = useQuery(dashboardWholesaleQuery(storeId, range, useStoreTimezone()))
  const load = toLoadState(query, 'Failed to load wholesale figures.')
  const { data, error } = load
  // Loading has neither error nor data and so renders nothing: a shop without purchase orders
  // never sees the section flash up. After a failure it is shown, with the error in the cards.
  if (!error && !data?.hasSold) return null
  // Purchase Orders and Ordered follow the chosen range, while To Ship and Outstanding are
  // captioned as the present state. With earlier sales but no days in the range, the cards stay
  // and the chart is left out.
  return (
    <section className="flex flex-col gap-3">
      <h2 className="font-semibold text-base text-ink tracking-tight">Wholesale</h2>
      <StatGrid>
        <DashboardStatCard
          title="Purchase Orders"
          to="/b2b/purchase-orders"
          icon={<ClipboardCheck />}
          caption={rangeLabel}
          value={data?.orders.toLocaleString()}
          error={error}
        />
        <DashboardStatCard
          title="Ordered"
          to="/b2b/purchase-orders"
          icon={<ReceiptText />}
          caption={rangeLabel}
          value={data && formatPrice(data.value)}
          error={error}
        />
        <DashboardStatCard
          title="To Ship"
          to="/b2b/purchase-orders?status=to_ship"
          icon={<Truck />}
          caption="Orders open now"
          value={data?.toShip.toLocaleString()}
          error={error}
        />
        <DashboardStatCard
          title="Outstanding"
          to="/b2b/invoices?status=open"
          icon={<HandCoins />}
          caption="Invoiced and not paid yet"
          value={data && formatPrice(data.outstanding)}
          error={error}
        />
      </StatGrid>
      {data && data.days.length > 0 && <WholesaleByDayChart load={load} />}
    </section>
  )
}
