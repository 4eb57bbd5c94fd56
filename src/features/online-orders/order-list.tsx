/*
 * Shows a store's online orders as a filtered, paged list with four figures above it. The list
 * state holds the filters and the page: the toolbar and the date inputs write to it, and the page
 * query reads from it, while the figures take the same filters. Moves of an order and its detail
 * view are left to the actions passed in, which the status selects get as well. Phones show badges
 * in place of these selects, so the columns and the phone layout have to be changed together.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ClipboardList, Eye } from 'lucide-react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import {
  type OnlineOrder,
  type OrderFilters,
  orderStatsQuery,
  ordersPageQuery,
  ordersToRefundQuery,
} from '@/services/online-orders/online-orders-service'
import { ORDER_STATUSES, PAYMENT_STATUSES, statusOptions } from '@/services/online-orders/order-statuses'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { type ListFilter, ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import {
  ORDER_STATUS_COLORS,
  OrderStatusBadge,
  PAYMENT_STATUS_COLORS,
} from '@/shared/online-orders/order-status-badge'
import { RefundToSendBadge } from '@/shared/refunds/refund-to-send-badge'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { DateInput } from '@/ui/date-input'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { OrderStatusSelect, PaymentStatusSelect } from './order-status-selects'
import type { OrderActions } from './use-order-actions'

/**
 * Of 40 orders, this makes two full pages and one of 10.
 */
const ORDERS_PAGE_SIZE = 15
/**
 * The state without any filter: "all" stands for any status, and an empty string for an open end
 * of the period.
 */
const NO_FILTERS: OrderFilters = {
  search: '',
  orderStatus: 'all',
  paymentStatus: 'all',
  fromDate: '',
  toDate: '',
}
/**
 * The "all" entries are added here because statusOptions lists real statuses, and their value has
 * to match the one in NO_FILTERS for the select to show it.
 */
const STATUS_FILTERS: ListFilter<OrderFilters>[] = [
  {
    name: 'orderStatus',
    label: 'Order status',
    options: [{ value: 'all', label: 'All order status' }, ...statusOptions(ORDER_STATUSES)],
  },
  {
    name: 'paymentStatus',
    label: 'Payment status',
    options: [{ value: 'all', label: 'All payment status' }, ...statusOptions(PAYMENT_STATUSES)],
  },
]
/**
 * Shared by both date fields, which puts each label beside its input instead of above it.
 */
const DATE_FIELD = 'flex-row items-center gap-2'

export function OrderList({ actions }: { actions: OrderActions }) {
  const storeId = useStoreId()
  // Order dates are formatted in the time zone of the store, so colleagues elsewhere read the same
  // day.
  const timeZone = useStoreTimezone()
  const { formatPrice } = useCurrency()
  const list = useListState({ filters: NO_FILTERS, pageSize: ORDERS_PAGE_SIZE, isKept: storeId })
  const { filters, setFilters } = list
  // Statuses are passed as plain options, without the "all" entry of the toolbar, and the dates as
  // "any", since no list of options could hold them.
  useLinkedFilters(list, {
    orderStatus: statusOptions(ORDER_STATUSES),
    paymentStatus: statusOptions(PAYMENT_STATUSES),
    fromDate: 'any',
    toDate: 'any',
  })
  // Decides further down whether the empty list offers the link to "/ecommerce", so nobody is sent
  // to a page they may not open.
  const { mayOpen } = usePermissions()
  // Until the first page has loaded the total is undefined and not 0, so isNew is false and the
  // toolbar is shown. It also stays when a filter finds nothing, or there would be no way to
  // change that filter.
  const query = usePagedQuery(list, (request) => ordersPageQuery(storeId, request))
  /** Nothing to search or count yet. */
  const isNew = query.data?.total === 0 && !list.isFiltered
  // Previous figures stay on screen while those for changed filters load. Placeholder data counts
  // as success, so isPending is true just for the first load, and the cards don't flash on each
  // letter of a search.
  const { data: stats, isPending: loading } = useQuery({
    ...orderStatsQuery(storeId, filters),
    placeholderData: keepPreviousData,
  })

  // Ids of the orders with a refund still to send. The empty default means that no badge shows
  // until they have loaded.
  const { data: toRefund = [] } = useQuery(ordersToRefundQuery(storeId))

  // Used by the date column and again inside the order column, where it sits in a paragraph. The
  // second line is therefore a span styled as a block, as a paragraph can't contain another one.
  // The estimated delivery is printed as it is stored, and any method but "pickup" is called a
  // delivery.
  const dateOf = ({ created_at, estimated_delivery, fulfillment_method }: OnlineOrder) => (
    <>
      {formatStoreDate(created_at, timeZone)}
      {estimated_delivery && (
        <span className="wrap-anywhere block max-w-40 whitespace-normal text-ink text-xs">
          {`${fulfillment_method === 'pickup' ? 'Pickup' : 'Delivery'}: ${estimated_delivery}`}
        </span>
      )}
    </>
  )
  // What is hidden in one layout has to appear elsewhere. Tablets drop the customer and date
  // columns, whose content the order column repeats under ON_TABLETS. Phones drop the order,
  // customer, status and payment columns, for which the list's primary, secondary and trailing
  // parts stand in.
  const columns: DataListColumn<OnlineOrder>[] = [
    {
      key: 'order',
      header: 'Order',
      mobile: 'hidden',
      // The name and the date carry the ON_TABLETS class because they have columns of their own on
      // wider screens.
      cell: (order) => (
        <>
          <p className="font-medium text-ink">{order.order_number}</p>
          <p className={cn(ON_TABLETS, 'text-ink')}>{order.customer_name}</p>
          <p className="text-ink-faint text-xs">{formatCount(order.items.length, 'item')}</p>
          <p className={cn(ON_TABLETS, 'text-ink-soft text-xs')}>{dateOf(order)}</p>
        </>
      ),
    },
    {
      key: 'customer',
      header: 'Customer',
      mobile: 'hidden',
      tablet: 'hidden',
      // Long names and addresses are cut off at a fixed width, so that one customer can't push the
      // other columns aside.
      cell: (order) => (
        <>
          <p className="max-w-52 truncate text-ink">{order.customer_name}</p>
          <p className="max-w-52 truncate text-ink-faint text-xs">{order.customer_email}</p>
        </>
      ),
    },
    {
      key: 'total',
      header: 'Total',
      numeric: true,
      mobile: 'meta',
      className: 'whitespace-nowrap font-medium text-ink',
      cell: (order) => formatPrice(order.total_amount),
    },
    {
      key: 'status',
      header: 'Order Status',
      mobile: 'hidden',
      // The actions double as the select's moves, so whatever OrderActions becomes, it must keep
      // fitting OrderMoves.
      cell: (order) => <OrderStatusSelect order={order} moves={actions} />,
    },
    {
      key: 'payment',
      header: 'Payment',
      mobile: 'hidden',
      // The refund badge stands beside the payment status instead of replacing it, since an order
      // may have any status while money is still to be sent. The phone layout repeats the same
      // check.
      cell: (order) => (
        <div className="flex flex-col items-start gap-1">
          <PaymentStatusSelect order={order} moves={actions} />
          {toRefund.includes(order.id) && <RefundToSendBadge />}
        </div>
      ),
    },
    {
      key: 'date',
      header: 'Date',
      mobile: 'meta',
      tablet: 'hidden',
      className: 'whitespace-nowrap text-ink-soft',
      cell: dateOf,
    },
  ]

  // Figures read "—" until the stats are there, so that a missing number isn't taken for zero. If
  // the marketplace ships, a notice and another card text say so. Each date limits the other: with
  // From on the 10th, To can't be picked before the 10th. An empty date becomes undefined there,
  // which means no limit. Clearing sets both dates in one call.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <StatGrid>
        <StatCard
          loading={loading}
          label="Total Orders"
          value={stats?.total ?? '—'}
          detail="All online orders"
        />
        <StatCard
          loading={loading}
          label="Awaiting Fulfilment"
          value={stats?.awaiting ?? '—'}
          detail={actions.isShippedByMarketplace ? 'By the marketplace' : 'Not shipped yet'}
        />
        <StatCard
          loading={loading}
          label="Paid Revenue"
          value={stats ? formatPrice(stats.paid_revenue) : '—'}
          detail="Settled payments"
        />
        <StatCard
          loading={loading}
          label="Refunded"
          value={stats?.refunded ?? '—'}
          detail="Full or partial"
        />
      </StatGrid>
      {actions.isShippedByMarketplace && (
        <Notice title="The marketplace ships your orders">
          Send nothing to the buyers yourself, except what they get in exchange for a return. The status of
          each order follows what the marketplace does.
        </Notice>
      )}
      {!isNew && (
        <ListToolbar
          list={list}
          label="Search orders"
          placeholder="Search by order number, customer or email..."
          isWide
          filters={STATUS_FILTERS}
        >
          <div className="flex flex-wrap items-center gap-3">
            <Field label="From" className={DATE_FIELD}>
              <DateInput
                value={filters.fromDate}
                max={filters.toDate || undefined}
                onValueChange={(fromDate) => setFilters({ fromDate })}
              />
            </Field>
            <Field label="To" className={DATE_FIELD}>
              <DateInput
                value={filters.toDate}
                min={filters.fromDate || undefined}
                onValueChange={(toDate) => setFilters({ toDate })}
              />
            </Field>
            {(filters.fromDate || filters.toDate) && (
              <>
                <Button variant="ghost" onClick={() => setFilters({ fromDate: '', toDate: '' })}>
                  Clear dates
                </Button>
                <p className="text-ink-soft text-sm">
                  By the day of ordering. For what is due on a day, clear the dates and search for it, as in
                  “Feb 14”. Orders without a chosen time are due as soon as possible, so this leaves them out.
                </p>
              </>
            )}
          </div>
        </ListToolbar>
      )}
      <QueryState query={query} errorTitle="Failed to load orders. Please try again." errorDescription="">
        {({ rows, total }) => {
          // The same total drives the "Showing" line, which is left out at 0, and the footer.
          // QueryState hands over the loaded page, so the rows and the total here come from one
          // answer and fit each other.
          const { first, last } = list.rangeOf(total)
          return (
            <>
              {total > 0 && (
                <p className="text-ink-faint text-xs">{`Showing ${first}-${last} of ${total} orders`}</p>
              )}
              <ResponsiveDataList
                label="Orders"
                items={rows}
                columns={columns}
                rowKey={(order) => order.id}
                primary={(order) => order.order_number}
                secondary={(order) => [order.customer_name, order.customer_email].filter(Boolean).join(' · ')}
                trailing={(order) => (
                  <span className="flex flex-col items-end gap-1">
                    <OrderStatusBadge
                      value={order.order_status}
                      palette={ORDER_STATUS_COLORS}
                      order={order}
                    />
                    <OrderStatusBadge value={order.payment_status} palette={PAYMENT_STATUS_COLORS} />
                    {toRefund.includes(order.id) && <RefundToSendBadge />}
                  </span>
                )}
                actionsHeader="Actions"
                actions={(order) => (
                  <Button
                    variant="ghost"
                    size="sm"
                    icon={<Eye />}
                    title={`View order ${order.order_number}`}
                    aria-label={`View order ${order.order_number}`}
                    onClick={() => actions.view(order.id)}
                  >
                    <span className="md:hidden">View order</span>
                  </Button>
                )}
                empty={
                  <ListEmptyState
                    list={list}
                    label="orders"
                    icon={<ClipboardList />}
                    title="No orders found"
                    description="Orders placed on your storefront will appear here."
                    action={
                      mayOpen('/ecommerce') && (
                        <Link to="/ecommerce" className={buttonStyles({ variant: 'primary' })}>
                          Put products online
                        </Link>
                      )
                    }
                  />
                }
              />
              <PaginationFooter label="orders" {...list.pagination(total)} />
            </>
          )
        }}
      </QueryState>
    </div>
  )
}
