/*
 * Shows the operator a paged list of marketplace orders, with counters and a notice about money
 * held for stores. The list state holds the filters, and its store choice drives the order list,
 * the statistics and the notice together. Three requests run side by side: the page of rows, the
 * statistics, and a separate count of orders from merchants' own storefronts. The deployment's
 * flags then decide whether the notice appears and how it is worded.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, CalendarDays, Clock, ShoppingCart, Store } from 'lucide-react'
import type { Row } from '@/foundation/backend/records'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getOrderStatusLabel } from '@/services/online-orders/order-statuses'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { Toolbar } from '@/ui/toolbar'
import { PagedRows } from '../filters/paged-rows'
import { StoreFilterSelect } from '../filters/store-filter-select'
import { EVERY_STORE } from '../filters/store-scope'
import { StoreTypeSourceFilters } from '../filters/store-type-source-filters'
import { CounterRow } from '../statistics/counter-row'
import { formatTotals } from '../statistics/format-amounts'
import { formatFigure } from '../statistics/format-figure'
import { orderStatsQuery } from '../statistics/statistics-service'
import { CROSS_STORE_PAGE_SIZE, externalOrderCountQuery, ordersQuery } from './cross-store-service'
import { PaymentBadge } from './payment-badge'
import { storeLabel } from './store-label'

type Order = Row<'operator_orders'>

/**
 * The fallback also covers an empty order number, because || treats '' as missing. An order
 * without a number and with id '3f2a9c1e-77b0' shows as 3f2a9c1e.
 */
const numberOf = (order: Order) => order.order_number || order.id.slice(0, 8)
const statusOf = (order: Order) => getOrderStatusLabel(order.order_status ?? '—')
const paymentBadge = (order: Order) => <PaymentBadge status={order.payment_status} />

/**
 * Built per time zone because the date cell needs one and a cell receives only its row. The number
 * and payment columns are hidden on mobile, where the list's primary and trailing slots show the
 * same values.
 */
const columnsIn = (zone: string): DataListColumn<Order>[] => [
  {
    key: 'number',
    header: 'Order #',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    // The customer's name is repeated here under ON_TABLETS because the Customer column is hidden
    // at that width. Change the two together, or the name shows twice or not at all.
    cell: (order) => (
      <>
        {numberOf(order)}
        <p className={cn(ON_TABLETS, 'font-normal text-ink-soft text-xs')}>{order.customer_name}</p>
      </>
    ),
  },
  { key: 'store', header: 'Store', wraps: true, cell: storeLabel },
  {
    key: 'customer',
    header: 'Customer',
    tablet: 'hidden',
    cell: (order) => order.customer_name || '—',
  },
  {
    key: 'amount',
    header: 'Amount',
    numeric: true,
    // Each row is formatted in its own currency, so amounts in one column may not be comparable.
    cell: (order) => formatAmount(order.total_amount, order.currency),
  },
  {
    key: 'payment',
    header: 'Payment',
    mobile: 'hidden',
    // The order status sits under the payment on tablets for the same reason as the customer's
    // name: its own column is hidden there.
    cell: (order) => (
      <>
        {paymentBadge(order)}
        <p className="text-xs">{order.payment_method ? paymentMethodLabel(order.payment_method) : '—'}</p>
        <p className={cn(ON_TABLETS, 'text-xs')}>{statusOf(order)}</p>
      </>
    ),
  },
  {
    key: 'status',
    header: 'Order Status',
    mobileLabel: 'Status',
    tablet: 'hidden',
    cell: statusOf,
  },
  { key: 'date', header: 'Date', wraps: true, cell: (order) => formatStoreDateTime(order.created_at, zone) },
]

export default function OperatorOrdersPage() {
  const columns = columnsIn(useStoreTimezone())
  const list = useListState({ filters: EVERY_STORE, pageSize: CROSS_STORE_PAGE_SIZE })
  const { filters, setFilters } = list
  // 'all' stands for no chosen store. The statistics query, the notice and the empty state below
  // all rely on that exact value.
  const { storeId = 'all' } = filters
  const query = usePagedQuery(list, ordersQuery)
  // This count receives the whole filter set, while the statistics receive the store alone.
  // Changing the other toolbar filters therefore leaves the remaining four counters as they are.
  const external = useQuery(externalOrderCountQuery(filters))
  const { flags, isLoading } = useDeploymentConfig()
  const statistics = useQuery(orderStatsQuery(storeId))
  const hasPayouts = flags['storefront.unified_checkout']
  // Reads as 0 until the statistics arrive or if they fail, so where payouts exist the notice
  // stays hidden until a positive figure is known.
  const heldForStores = statistics.data?.held_for_store ?? 0

  // The notice waits for the deployment's settings, so the wrong wording never flashes up. Without
  // payouts it shows even when 0 is held; with payouts, 0 hides it and 1500 shows it. The sentence
  // with a store's amount also waits for the statistics. The toolbar disappears only when the
  // total is known to be 0 and no filter is set: an undefined total while loading keeps it, and so
  // does a filter that matches nothing, so that it can be cleared.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Orders"
        description="Every marketplace order across all merchants"
        actions={<StoreFilterSelect value={storeId} onChange={(chosen) => setFilters({ storeId: chosen })} />}
      />
      <CounterRow
        size={5}
        query={statistics}
        counters={(stats) => [
          { title: 'Total orders', value: stats.total_orders, icon: ShoppingCart },
          {
            title: 'This month',
            value: stats.orders_this_month,
            icon: CalendarDays,
            hint: 'Created since the 1st',
          },
          {
            title: 'Paid GMV',
            value: formatTotals(stats.gmv_paid).first,
            icon: Banknote,
            tone: 'success',
            hint: [formatTotals(stats.gmv_paid).others, `${formatFigure(stats.paid_orders)} paid orders`]
              .filter(Boolean)
              .join(' · '),
          },
          {
            title: 'Pending payment',
            value: stats.pending_orders,
            icon: Clock,
            tone: stats.pending_orders ? 'warning' : 'default',
          },
          {
            title: 'Own-storefront orders',
            value: formatFigure(external.data),
            loading: external.isPending,
            icon: Store,
            hint: "Merchants' own sales — count only",
          },
        ]}
      />
      {!isLoading && (!hasPayouts || heldForStores > 0) && (
        <Notice>
          {hasPayouts
            ? 'Some orders were paid into the platform’s own Paystack account while no payouts were worked out, so none includes them.'
            : 'Shoppers pay into the platform’s own Paystack account, and no payouts are worked out here.'}{' '}
          {storeId === 'all'
            ? 'Choose a store to see what to pass on to it.'
            : statistics.data &&
              `For this store’s orders ${hasPayouts ? 'of that time' : 'below'} they have paid ${formatAmount(heldForStores, 'KES')} in all, after refunds. Pass on what you haven’t passed on yet.`}
        </Notice>
      )}
      {(query.data?.total !== 0 || list.isFiltered) && (
        <Toolbar>
          <StoreTypeSourceFilters filters={filters} onChange={setFilters} />
        </Toolbar>
      )}
      <PagedRows
        query={query}
        list={list}
        label="orders"
        empty={
          <EmptyState
            icon={<ShoppingCart />}
            title={storeId === 'all' ? 'No orders yet' : 'No orders for this store'}
            description="Orders from the marketplace appear here. What merchants sell in their own online stores is only counted."
          />
        }
      >
        {(orders) => (
          <ResponsiveDataList
            label="Orders"
            items={orders}
            columns={columns}
            rowKey={(order) => order.id}
            primary={numberOf}
            trailing={paymentBadge}
          />
        )}
      </PagedRows>
    </div>
  )
}
