/*
 * Renders the operator's landing page from one dashboard request, which brings the overall
 * figures, the daily order counts, the paid totals and the latest orders. QueryState takes that
 * request along with the loading skeleton and the error title, and its render function turns the
 * data into cards, a line chart, highlights and a list. The store ranking in between fetches its
 * own data. The deployment's mode picks the subtitle, some wording and whether the order links
 * appear, and its flags decide which highlights are included.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, ShoppingCart, Store, Users } from 'lucide-react'
import { Link } from 'react-router'
import { DeploymentFlagGate } from '@/foundation/deployment/feature-gates'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { Chart } from '@/ui/chart'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatGrid } from '@/ui/stat-card'
import { PaymentBadge } from '../cross-store/payment-badge'
import { OperatorStatCard } from '../operator-stat-card'
import { formatTotals } from '../statistics/format-amounts'
import { formatFigure } from '../statistics/format-figure'
import { dashboardQuery } from '../statistics/statistics-service'
import { useMayOpen } from '../use-may-open'
import { TopStoresChart } from './top-stores-chart'
import { ViewAllLink } from './view-all-link'

/**
 * Keyed by the deployment's mode, which indexes it directly with no fallback, so a new mode needs
 * its own entry here.
 */
const SUBTITLES = {
  marketplace: 'Marketplace-wide operations and merchant performance',
  supplier: 'Supplier operations, buyers, and wholesale performance',
  standard: 'Zeradar Azav control plane — every Merovant deployment',
}

/**
 * JavaScript reads a date without a time as midnight UTC, so it must be formatted in UTC as well.
 * '2030-03-05' then gives Mar 5 everywhere; in a zone behind UTC, local formatting would give Mar
 * 4.
 */
const dayLabel = (date: string) =>
  new Date(date).toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' })

/**
 * One row of the highlights card: a labelled count that can lead to the matching list.
 */
interface HighlightProps {
  label: string
  value: number
  /** The list of what it counts. */
  to: string
  /** Of the figure, unless it is 0. */
  className: string
}

/**
 * The label becomes a link only if the operator may open the target; otherwise it stays plain text
 * and the figure is still shown. A value of 0 is drawn faint instead of in the given colour, so 0
 * suspended stores do not stand out in red.
 */
function Highlight({ label, value, to, className }: HighlightProps) {
  // The hook returns the check, which is then applied to the full target, query string included.
  // It runs before any branch because hooks must be called in the same order on each render.
  const isLink = useMayOpen()(to)
  return (
    <div className="flex items-baseline justify-between py-3">
      <dt className="text-ink-soft text-sm">
        {isLink ? (
          <Link to={to} className="focus-ring tap-around relative rounded-sm hover:text-ink hover:underline">
            {label}
          </Link>
        ) : (
          label
        )}
      </dt>
      <dd className={cn('font-semibold text-lg tabular-nums', value === 0 ? 'text-ink-faint' : className)}>
        {formatFigure(value)}
      </dd>
    </div>
  )
}

export default function OperatorDashboardPage() {
  const { mode, branding } = useDeploymentConfig()
  // Used for the times of the recent orders. The chart's day labels do not follow it; they stay in
  // UTC.
  const zone = useStoreTimezone()

  // Empty names are skipped as well as missing ones. With no marketplace name and a branding name
  // of 'Acme', the title is 'Acme Overview'. It is worked out before the request is used because
  // QueryState needs it too, not just the loaded page.
  const title = `${branding.marketplace_name || branding.name || 'Deployment'} Overview`
  return (
    <QueryState
      query={useQuery(dashboardQuery)}
      pageTitle={title}
      errorTitle="Failed to load dashboard"
      loading={<PageSkeleton statCards={4} body="both" showHeaderAction={false} />}
    >
      {({ overview, days, paid, recentOrders }) => {
        // Adds up the same days that the chart plots, so the description agrees with the line:
        // days of 3, 0 and 4 orders give 7. With no days the sum starts and ends at 0.
        const orderCount = days.reduce((total, day) => total + day.orders, 0)
        // Totals come back in two parts: the first is the card's main value, and the others go
        // into its hint.
        const gross = formatTotals(overview.gross_sales)
        const { first, others } = formatTotals(paid)
        // Here both parts must fit into one sentence, so they are joined by a space only if there
        // are others. Otherwise the first stands alone without a stray gap.
        const paidInWindow = others ? `${first} ${others}` : first
        // In supplier mode the Total Orders card gets no target and the recent orders get no View
        // all link, because the orders page lists storefront orders. Keep those two conditions in
        // step. Flag gates wrap the highlights for applications, listings and payouts, so these
        // depend on the deployment, whereas the store counts are part of the card in any
        // deployment. A recent order without a number shows the first eight characters of its id,
        // and each amount uses that order's own currency.
        return (
          <div className="flex flex-col gap-4">
            <PageHeader title={title} description={SUBTITLES[mode]} />
            <StatGrid>
              <OperatorStatCard
                title="Total Stores"
                value={formatFigure(overview.total_stores)}
                hint={`${formatFigure(overview.suspended_stores)} suspended`}
                icon={Store}
                to="/super/merchants"
              />
              <OperatorStatCard
                title="Total Orders"
                value={formatFigure(overview.total_orders)}
                icon={ShoppingCart}
                to={mode === 'supplier' ? undefined : '/super/orders'}
              />
              <OperatorStatCard
                title="Total Customers"
                value={formatFigure(overview.total_customers)}
                icon={Users}
                to="/super/customers"
              />
              <OperatorStatCard
                title="Gross Sales (Paid)"
                value={gross.first}
                hint={gross.others}
                icon={Banknote}
                tone="success"
              />
            </StatGrid>
            <div className="grid grid-cols-1 gap-4 lg:grid-cols-3">
              <Chart
                className="lg:col-span-2"
                title="Orders — last 14 days"
                description={`${formatFigure(orderCount)} orders · ${paidInWindow} paid GMV in window`}
                kind="line"
                rows={days.map(({ date, orders }) => ({ day: dayLabel(date), orders }))}
                category="day"
                series={[{ key: 'orders', label: 'Orders' }]}
                look={{ dots: true, wholeNumbers: true, dashedGrid: true }}
              />
              <Card title="Highlights">
                <dl className="divide-y divide-line">
                  <Highlight
                    label="Active stores"
                    value={overview.active_stores}
                    to="/super/merchants?status=active"
                    className="text-success-ink"
                  />
                  <Highlight
                    label="Suspended"
                    value={overview.suspended_stores}
                    to="/super/merchants?status=suspended"
                    className="text-danger-ink"
                  />
                  <DeploymentFlagGate flag="merchants.approval_required">
                    <Highlight
                      label="Pending applications"
                      value={overview.pending_applications}
                      to="/super/applications"
                      className="text-warning-ink"
                    />
                    <Highlight
                      label="Listings to review"
                      value={overview.pending_listings}
                      to="/super/listing-reviews"
                      className="text-warning-ink"
                    />
                  </DeploymentFlagGate>
                  <DeploymentFlagGate flag="payouts.operator_managed">
                    <Highlight
                      label="Pending payouts"
                      value={overview.pending_payouts}
                      to="/super/payouts?status=due"
                      className="text-warning-ink"
                    />
                  </DeploymentFlagGate>
                </dl>
              </Card>
            </div>
            <TopStoresChart />
            <Card
              title="Recent orders"
              description="Most recent across every store"
              // That page lists orders of the storefront.
              actions={mode !== 'supplier' && <ViewAllLink to="/super/orders" capability="catalog_admin" />}
            >
              {recentOrders.length === 0 ? (
                <EmptyState
                  icon={<ShoppingCart />}
                  title="No orders yet"
                  description={`Orders placed through the ${mode === 'supplier' ? 'network' : 'marketplace'} appear here.`}
                />
              ) : (
                <ul className="divide-y divide-line text-sm">
                  {recentOrders.map((order) => (
                    <li key={order.id} className="flex items-center gap-3 py-3">
                      <div className="min-w-0 flex-1">
                        <p className="truncate">
                          <span className="mr-2 font-medium max-sm:block max-sm:truncate">
                            {order.order_number || order.id.slice(0, 8)}
                          </span>
                          <span className="text-ink-soft">{order.customer_name || '—'}</span>
                        </p>
                        <p className="text-ink-soft text-xs">{formatStoreDateTime(order.created_at, zone)}</p>
                      </div>
                      <span className="font-medium tabular-nums">
                        {formatAmount(order.total_amount, order.currency)}
                      </span>
                      <PaymentBadge status={order.payment_status} />
                    </li>
                  ))}
                </ul>
              )}
            </Card>
          </div>
        )
      }}
    </QueryState>
  )
}
