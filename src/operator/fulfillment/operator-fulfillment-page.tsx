/*
 * Shows the orders that the platform fulfils, one status tab at a time, with refunds to send above
 * them. The counts query feeds the tab counters and picks the tab to start on; the selected tab
 * then decides which queue is fetched. Each row offers its next steps through `OrderSteps`, and
 * opening a row shows the order in a drawer.
 */
import { useQuery } from '@tanstack/react-query'
import { Truck } from 'lucide-react'
import { useState } from 'react'
import { formatAmount } from '@/foundation/money/format-amount'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Drawer } from '@/ui/drawer'
import { EmptyState } from '@/ui/empty-state'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatusTabs } from '../filters/status-tabs'
import { MarketplaceOrder } from '../orders/marketplace-order'
import { RefundsToSend } from '../payouts/refunds-to-send'
import {
  type FulfillmentQueueRow,
  fulfillmentQueueQuery,
  isCalledOff,
  isPartlyCalledOff,
  waitingOrdersQuery,
} from './fulfillment-service'
import { OrderSteps } from './order-steps'

/**
 * The order matters twice: it is the order of the tabs, and the first entry with waiting orders
 * becomes the starting tab. `as const` keeps the values literal, so the tab value is typed by
 * them.
 */
const FULFILLMENT_QUEUE_STATUSES = [
  { value: 'pending', label: 'Pending', tone: 'warning' },
  { value: 'confirmed', label: 'Confirmed', tone: 'brand' },
  { value: 'processing', label: 'Processing', tone: 'brand' },
  { value: 'shipped', label: 'Shipped', tone: 'brand' },
  { value: 'delivered', label: 'Delivered', tone: 'success' },
  { value: 'cancelled', label: 'Cancelled', tone: 'danger' },
] as const

/**
 * A refund outranks the plain status, because it changes what the operator may do. A `processing`
 * order with all money back reads “refunded: don’t ship”; the same order once `shipped` shows its
 * status again. The full refund is tested first, so it wins if both flags are set. An unlisted
 * status gets no tone but still shows its text.
 */
const badgeOf = (order: FulfillmentQueueRow) =>
  isCalledOff(order) ? (
    <StatusBadge tone="danger">refunded: don’t ship</StatusBadge>
  ) : isPartlyCalledOff(order) ? (
    <StatusBadge tone="warning">partly refunded: ask</StatusBadge>
  ) : (
    <StatusBadge tone={FULFILLMENT_QUEUE_STATUSES.find(({ value }) => value === order.order_status)?.tone}>
      {order.order_status}
    </StatusBadge>
  )

const COLUMNS: DataListColumn<FulfillmentQueueRow>[] = [
  {
    key: 'order',
    header: 'Order',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    // The customer has no column of its own on tablets, so the name moves under the order number
    // there.
    cell: (row) => (
      <>
        {row.order_number}
        <p className={cn(ON_TABLETS, 'font-normal text-ink-soft text-xs')}>{row.customer_name}</p>
      </>
    ),
  },
  { key: 'merchant', header: 'Merchant', mobile: 'hidden', wraps: true, cell: (row) => row.merchant_name },
  { key: 'customer', header: 'Customer', tablet: 'hidden', cell: (row) => row.customer_name ?? '—' },
  {
    key: 'total',
    header: 'Total',
    numeric: true,
    // The fee is shown as part of the total, not added to it. Comparing with zero gives `false`,
    // which React doesn't draw, whereas a bare `0 && …` would print a zero.
    cell: (row) => (
      <>
        {formatAmount(row.total_amount, row.currency)}
        {row.delivery_fee > 0 && (
          <p className="text-ink-soft text-xs">
            with {formatAmount(row.delivery_fee, row.currency)} for delivery
          </p>
        )}
      </>
    ),
  },
  {
    key: 'status',
    header: 'Status',
    mobile: 'hidden',
    // On tablets the tracking column is hidden, and its number appears here instead.
    cell: (row) => (
      <>
        {badgeOf(row)}
        <p className={ON_TABLETS}>{row.tracking_number}</p>
      </>
    ),
  },
  { key: 'tracking', header: 'Tracking', tablet: 'hidden', cell: (row) => row.tracking_number ?? '—' },
]

export default function OperatorFulfillmentPage() {
  // Holds the row itself rather than its id, so the drawer keeps its title and stays open when a
  // refetch takes the order out of the visible queue.
  const [openedOrder, setOpenedOrder] = useState<FulfillmentQueueRow | null>(null)
  const waiting = useQuery(waitingOrdersQuery).data
  // Chosen once, so that the list doesn't change under the operator's hand when its last order moves on.
  const [firstStatus, setFirstStatus] = useState<(typeof FULFILLMENT_QUEUE_STATUSES)[number]>()
  // Setting state during render makes React render again at once, before the children, and the
  // `!firstStatus` test ends the loop. With no pending orders and 3 confirmed ones the choice is
  // `confirmed`; with none anywhere it falls back to `pending`. Later counts don't alter it.
  if (waiting && !firstStatus)
    setFirstStatus(
      FULFILLMENT_QUEUE_STATUSES.find(({ value }) => waiting[value]) ?? FULFILLMENT_QUEUE_STATUSES[0],
    )
  // The chosen status is put in front of the full list, so it appears there twice. Until the
  // counts arrive, `pending` stands in front. The tabs below are drawn from the plain list, so no
  // tab is doubled.
  const [status, setStatus] = useTabParam([
    firstStatus ?? FULFILLMENT_QUEUE_STATUSES[0],
    ...FULFILLMENT_QUEUE_STATUSES,
  ])
  // While the counts load, `waiting` is undefined and the tabs get no count, rather than a
  // misleading zero.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Fulfillment"
        description="Orders the platform fulfils on merchants' behalf. Drive each one through to delivery."
      />
      <RefundsToSend />
      <StatusTabs
        label="Order status"
        items={FULFILLMENT_QUEUE_STATUSES.map((tab) => ({ ...tab, count: waiting?.[tab.value] }))}
        value={status}
        onValueChange={setStatus}
        query={useQuery(fulfillmentQueueQuery(status))}
        errorTitle="Failed to load fulfillment queue"
        empty={
          <EmptyState
            icon={<Truck />}
            title={`No ${status} orders`}
            description={`There are no ${status} operator-fulfilled orders right now.`}
          />
        }
      >
        {(orders) => (
          <ResponsiveDataList
            label="Orders"
            items={orders}
            columns={COLUMNS}
            rowKey={(row) => row.order_id}
            primary={(row) => row.order_number}
            secondary={(row) => row.merchant_name}
            trailing={badgeOf}
            actionsHeader="Actions"
            onRowClick={setOpenedOrder}
            actions={(row) => (
              <>
                <Button size="sm" variant="ghost" onClick={() => setOpenedOrder(row)}>
                  Details
                </Button>
                <OrderSteps order={row} />
              </>
            )}
            maxHeight="75dvh"
          />
        )}
      </StatusTabs>
      {openedOrder && (
        <Drawer title={`Order ${openedOrder.order_number}`} onClose={() => setOpenedOrder(null)}>
          <MarketplaceOrder orderId={openedOrder.order_id} />
        </Drawer>
      )}
    </div>
  )
}
