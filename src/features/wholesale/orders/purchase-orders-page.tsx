import { useQuery } from '@tanstack/react-query'
import { ClipboardCheck } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  type B2BPurchaseOrder,
  cancelWholesalePurchaseOrder,
  confirmWholesalePurchaseOrder,
  getFulfilledQuantities,
  purchaseOrdersQuery,
} from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { PageFrame } from '@/shared/wholesale/page-frame'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListFilters, useListFilters } from '../list-filters'
import { SummaryFigures } from '../summary-figures'
import { RecordFulfilmentDialog } from './record-fulfilment-dialog'

const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'issued', label: 'Issued' },
  { value: 'confirmed', label: 'Confirmed' },
  { value: 'partially_fulfilled', label: 'Partially fulfilled' },
  { value: 'fulfilled', label: 'Fulfilled' },
  { value: 'cancelled', label: 'Cancelled' },
]

export default function B2BPurchaseOrdersPage() {
  const query = useQuery(purchaseOrdersQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const zone = useStoreTimezone()
  const list = useListFilters()
  const { actionsOf, dialogs } = useOrderActions()
  const { search, status } = list.filters
  const passing = (query.data ?? []).filter(
    (order) =>
      ['all', order.status].includes(status) && matchesSearch([order.po_number, order.payment_terms], search),
  )
  return (
    <PageFrame
      query={query}
      statCards={4}
      title="Purchase Orders"
      description="Confirm buyer commitments and record shipments."
      errorTitle="Failed to load purchase orders"
    >
      {(orders) => (
        <>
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
            />
          ) : (
            <>
              <ListFilters
                list={list}
                placeholder="Search by PO # or terms..."
                statuses={STATUSES}
                count={`Showing ${passing.length} of ${orders.length} purchase orders`}
              />
              <ResponsiveDataList
                label="Purchase orders"
                items={list.pageOf(passing)}
                rowKey={(order) => order.id}
                primary={numberAndNote}
                trailing={(order) => <B2bStatusBadge status={order.status} />}
                columns={[
                  {
                    key: 'number',
                    header: 'PO #',
                    mobile: 'hidden',
                    className: 'font-medium text-ink',
                    cell: numberAndNote,
                  },
                  {
                    key: 'status',
                    header: 'Status',
                    mobile: 'hidden',
                    cell: (order) => <B2bStatusBadge status={order.status} />,
                  },
                  { key: 'terms', header: 'Terms', cell: (order) => order.payment_terms },
                  { key: 'total', header: 'Total', numeric: true, cell: (order) => formatPrice(order.total) },
                  {
                    key: 'created',
                    header: 'Created',
                    cell: (order) => formatStoreDate(order.created_at, zone),
                  },
                ]}
                actionsHeader="Actions"
                actions={actionsOf}
                empty={<EmptyState title="No purchase orders match your search." />}
              />
              <PaginationFooter label="purchase orders" {...list.pagination(passing.length)} />
            </>
          )}
          {dialogs}
        </>
      )}
    </PageFrame>
  )
}

const numberAndNote = ({ po_number, note }: B2BPurchaseOrder) => (
  <>
    {po_number}
    {note && (
      <p className="wrap-anywhere max-w-72 whitespace-normal font-normal text-ink-soft text-xs">{note}</p>
    )}
  </>
)

function useOrderActions() {
  const { confirm, dialog } = useConfirmDialog()
  const confirming = useStoreMutation({
    mutationFn: confirmWholesalePurchaseOrder,
    invalidates: [WHOLESALE_KEY],
    successToast: ({ invoice_number }) => ({
      title: 'Purchase order confirmed',
      description: `Invoice ${invoice_number} issued.`,
    }),
    errorToast: (error) =>
      failureToast(
        error.message.includes('credit_limit_exceeded') ? 'Blocked: over credit limit' : 'Confirm failed',
      )(error),
  })
  const cancelling = useStoreMutation({
    mutationFn: cancelWholesalePurchaseOrder,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Purchase order cancelled',
    errorToast: failureToast('Could not cancel purchase order'),
  })
  const shipping = useStoreMutation({
    mutationFn: async (storeId, order: B2BPurchaseOrder) => ({
      order,
      alreadyShipped: await getFulfilledQuantities(storeId, order.id),
    }),
    errorToast: failureToast('Could not load fulfilment history'),
  })

  async function cancel({ id, po_number }: B2BPurchaseOrder) {
    const title = `Cancel purchase order ${po_number}?`
    if (
      await confirm({
        title,
        message: 'Only an unconfirmed PO can be cancelled.',
        confirmLabel: 'Cancel PO',
        tone: 'danger',
        undo: null,
      })
    )
      cancelling.mutate(id)
  }

  function actionsOf(order: B2BPurchaseOrder) {
    if (order.status === 'fulfilled' || order.status === 'cancelled') {
      return (
        <span className="text-ink-faint text-sm">
          {order.status === 'fulfilled' ? 'Fulfilled' : 'Cancelled'}
        </span>
      )
    }
    if (order.status !== 'issued') {
      return (
        <Button
          size="sm"
          busy={shipping.pendingInput?.id === order.id}
          onClick={() => shipping.mutate(order)}
        >
          Record fulfilment
        </Button>
      )
    }
    const isBusy = [confirming.pendingInput, cancelling.pendingInput].includes(order.id)
    return (
      <>
        <Button size="sm" variant="primary" busy={isBusy} onClick={() => confirming.mutate(order.id)}>
          Confirm
        </Button>
        <Button
          size="sm"
          variant="ghost"
          className="text-danger-ink"
          disabled={isBusy}
          onClick={() => cancel(order)}
        >
          Cancel
        </Button>
      </>
    )
  }

  return {
    actionsOf,
    dialogs: (
      <>
        {dialog}
        {shipping.data && <RecordFulfilmentDialog {...shipping.data} onClose={shipping.reset} />}
      </>
    ),
  }
}
