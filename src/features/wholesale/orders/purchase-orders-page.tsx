/*
 * Lists the store's purchase orders with goods, terms and status, and lets the merchant act on
 * them. One query supplies all orders; status and search narrow them in the browser, and the
 * matches are then cut into pages. The notice about closed buyers gets the unfiltered orders, so a
 * search can't hide a warning. The summary figures get their sums separately and stay the same
 * under a filter. Row buttons and the dialogs they open come together from `useOrderActions`.
 */
import { useQuery } from '@tanstack/react-query'
import { ClipboardCheck } from 'lucide-react'
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { isOrderToShip } from '@/services/wholesale/is-order-to-ship'
import type { B2BPurchaseOrder } from '@/services/wholesale/orders-service'
import { purchaseOrdersQuery } from '@/services/wholesale/orders-service'
import { paymentTermsLabel } from '@/services/wholesale/payment-terms'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { OrderGoods } from '@/shared/wholesale/order-goods'
import { OrderNumber } from '@/shared/wholesale/order-number'
import { PageFrame } from '@/shared/wholesale/page-frame'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { ListFilters, useListFilters } from '../list-filters'
import { SummaryFigures } from '../summary-figures'
import { ClosedBuyersNotice } from './closed-buyers-notice'
import { ShippedUnits } from './shipped-units'
import { useOrderActions } from './use-order-actions'

/**
 * Shared by the status menu and the linked filters. "all" and "to_ship" aren't compared with an
 * order's status: the filter below handles both, and "to_ship" can't be found by comparing
 * strings.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'to_ship', label: 'To ship' },
  { value: 'issued', label: 'Issued' },
  { value: 'confirmed', label: 'Confirmed' },
  { value: 'partially_fulfilled', label: 'Partially fulfilled' },
  { value: 'fulfilled', label: 'Fulfilled' },
  { value: 'cancelled', label: 'Cancelled' },
]

/**
 * One badge for three places: the mobile row, the Status column, and the number cell that stands
 * in for that column on tablets.
 */
const statusOf = (order: B2BPurchaseOrder) => <B2bStatusBadge status={order.status} />

export default function B2BPurchaseOrdersPage() {
  const query = useQuery(purchaseOrdersQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const zone = useStoreTimezone()
  // Takes the default of 15 orders a page. The same object holds filters and paging, so the
  // toolbar, the rows and the footer must all be given this one.
  const list = useListFilters()
  useLinkedFilters(list, { status: STATUSES })
  // `dialogs` is rendered once beside the table, not in a row, so paging or filtering a row away
  // doesn't take its dialog with it.
  const { actionsOf, dialogs } = useOrderActions()
  const { search, status } = list.filters
  // "to_ship" asks `isOrderToShip`, the same rule that decides on the unpaid note and the closed
  // buyer notice. Any other choice must be "all" or equal the order's status: a confirmed order
  // passes for "all" and "confirmed" only. The search covers the label of the payment terms, so
  // readers can type what they see in the table rather than the stored code.
  const matchingOrders = (query.data ?? []).filter(
    (order) =>
      (status === 'to_ship' ? isOrderToShip(order) : ['all', order.status].includes(status)) &&
      matchesSearch([order.po_number, order.buyer_name, paymentTermsLabel(order.payment_terms)], search),
  )
  // An order book that is empty leads to quotes, as a quote is where an order starts. One that
  // merely has no match keeps the toolbar, so the filter can be undone. The count beside the
  // search compares all matches with all orders: with 20 matches among 50 it says 20 of 50, though
  // a page holds 15.
  return (
    <PageFrame
      query={query}
      statCards={4}
      isMissing={list.isFiltered && matchingOrders.length === 0}
      title="Purchase Orders"
      description="Confirm buyer commitments and record shipments."
      errorTitle="Failed to load purchase orders"
    >
      {(orders) => (
        <>
          <ClosedBuyersNotice orders={orders} />
          <SummaryFigures
            cards={(sums) => [
              { label: 'Purchase Orders', value: sums.orders, detail: 'All orders' },
              {
                label: 'Awaiting Confirmation',
                value: sums.orders_waiting,
                detail: 'Needs review',
                tone: 'warning',
              },
              { label: 'In Fulfilment', value: sums.orders_shipping, detail: 'Confirmed orders' },
              { label: 'Total Value', value: formatPrice(sums.order_value), detail: 'Across all POs' },
            ]}
          />
          {orders.length === 0 ? (
            <EmptyState
              icon={<ClipboardCheck />}
              title="No purchase orders yet"
              description="Purchase orders appear here when a buyer accepts a quote."
              action={
                <Link to="/b2b/quotes" className={buttonStyles({ variant: 'primary' })}>
                  Quote a buyer
                </Link>
              }
            />
          ) : (
            <>
              <ListFilters
                list={list}
                placeholder="Search by PO #, buyer or terms..."
                statuses={STATUSES}
                count={`Showing ${matchingOrders.length} of ${orders.length} purchase orders`}
              />
              <ResponsiveDataList
                label="Purchase orders"
                items={list.pageOf(matchingOrders)}
                rowKey={(order) => order.id}
                primary={OrderNumber}
                trailing={statusOf}
                columns={[
                  {
                    key: 'number',
                    header: 'PO #',
                    mobile: 'hidden',
                    className: 'font-medium text-ink',
                    // `OrderNumber` is called as a plain function here, not rendered as an
                    // element, so it must not use hooks: they would count towards whichever
                    // component draws the cells, and their number would change with the rows. The
                    // badge below it appears only on tablets, where the Status column is hidden.
                    cell: (order) => (
                      <>
                        {OrderNumber(order)}
                        <div className={ON_TABLETS}>{statusOf(order)}</div>
                      </>
                    ),
                  },
                  {
                    key: 'status',
                    header: 'Status',
                    mobile: 'hidden',
                    tablet: 'hidden',
                    cell: statusOf,
                  },
                  {
                    key: 'buyer',
                    header: 'Buyer',
                    className: 'min-w-32 whitespace-normal text-ink xl:min-w-36',
                    // Joins the parts of the address with commas. An empty list joins to an empty
                    // string, which `||` turns into the note about the missing address; `??` would
                    // let the blank through. The buyer's name needs only `??`, as it is null when
                    // unknown.
                    cell: (order) => (
                      <>
                        {order.buyer_name ?? '—'}
                        <p className="max-w-56 text-ink-soft text-xs">
                          {order.ship_to.join(', ') || 'No address on file'}
                        </p>
                      </>
                    ),
                  },
                  {
                    key: 'goods',
                    header: 'Goods',
                    className: 'min-w-32 whitespace-normal xl:min-w-40',
                    // Shipped quantities are written beside the lines only while an order is
                    // partly fulfilled, the one state where they differ from line to line in a way
                    // the status doesn't tell. The shipped units depend on `has_shipped_codes`
                    // instead, so they can appear in any status.
                    cell: (order) => (
                      <>
                        <OrderGoods
                          lines={order.line_items}
                          detailOf={
                            order.status === 'partially_fulfilled'
                              ? ({ shipped }) => `${shipped.toLocaleString()} shipped`
                              : undefined
                          }
                        />
                        {order.has_shipped_codes && <ShippedUnits order={order} />}
                      </>
                    ),
                  },
                  {
                    key: 'total',
                    header: 'Total and terms',
                    numeric: true,
                    // The unpaid note needs both conditions: the order awaits payment and there
                    // are still goods to ship. It warns before a shipment, so an order with
                    // nothing left to ship doesn't carry it, even if money is still due. When
                    // either condition is false, React renders nothing for it.
                    cell: (order) => (
                      <>
                        {formatPrice(order.total)}
                        <p className="text-xs">
                          {paymentTermsLabel(order.payment_terms)}
                          {order.awaits_payment && isOrderToShip(order) && ', not paid yet'}
                        </p>
                      </>
                    ),
                  },
                  {
                    key: 'created',
                    header: 'Created',
                    tablet: 'hidden',
                    // Uses the store's time zone, so that colleagues in different places see the
                    // same day for an order.
                    cell: (order) => formatStoreDate(order.created_at, zone),
                  },
                ]}
                actionsHeader="Actions"
                actions={actionsOf}
                empty={<EmptyState title="No purchase orders match your search." />}
              />
              <PaginationFooter label="purchase orders" {...list.pagination(matchingOrders.length)} />
            </>
          )}
          {dialogs}
        </>
      )}
    </PageFrame>
  )
}
