/*
 * Shows the orders behind one payout in a dialog. The payout passed in supplies the heading, the
 * notices about a failed or absorbed transfer, and the statement lines, while the splits are
 * fetched separately by a query built from the same payout. The columns need that payout too,
 * because the status of a split can depend on it.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { PayoutStatement } from '@/shared/marketplace/payout-statement'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { periodOf } from './payout-text'
import { type listPayoutOrderSplits, type MarketplacePayout, payoutSplitsQuery } from './payouts-service'

/**
 * Derived from what the service call resolves to, so a change in the returned rows shows up here
 * as a type error.
 */
type MarketplaceOrderSplit = Awaited<ReturnType<typeof listPayoutOrderSplits>>[number]

/**
 * A split without an order number is shown by the first eight characters of its own id, so the
 * cell is not blank.
 */
const orderOf = (split: MarketplaceOrderSplit) => (
  <span className="font-mono">{split.order_number ?? split.id.slice(0, 8)}</span>
)

/**
 * Needs the payout for the status cell: under a paid payout, a pending split reads as paid, while
 * a refunded one keeps its own status. The zone is for the date cell.
 */
const columnsOf = (payout: MarketplacePayout, zone: string): DataListColumn<MarketplaceOrderSplit>[] => [
  { key: 'order', header: 'Order', mobile: 'hidden', cell: orderOf },
  {
    key: 'gross',
    header: 'Gross',
    numeric: true,
    cell: (split) => formatAmount(split.gross_amount, split.currency),
  },
  {
    key: 'commission',
    header: 'Commission',
    numeric: true,
    cell: (split) => formatAmount(split.commission_amount, split.currency),
  },
  {
    key: 'net',
    header: 'Net',
    numeric: true,
    cell: (split) => formatAmount(split.net_amount, split.currency),
  },
  {
    key: 'status',
    header: 'Status',
    // A split stays 'pending' when it is paid out: only refunds and cancellations change it.
    cell: ({ status }) => <StatusBadge>{status === 'pending' ? payout.status : status}</StatusBadge>,
  },
  { key: 'date', header: 'Date', cell: (split) => formatStoreDate(split.created_at, zone) },
]

export function OrderSplitsDialog({ payout, onClose }: { payout: MarketplacePayout; onClose: () => void }) {
  const zone = useStoreTimezone()
  // The query hook is called inside the JSX below, which works because that prop is evaluated on
  // every render. Moving it behind one of the conditions would break React's rule that hooks run
  // in the same order each time. The notices and the statement come from the payout prop, so they
  // don't wait for the splits.
  return (
    <Dialog
      title="Order splits"
      description={`Merchant ${payout.merchant_name} · ${periodOf(payout, zone)}`}
      size="xl"
      footer={<Button onClick={onClose}>Close</Button>}
      onClose={onClose}
    >
      {payout.status === 'failed' && (
        <Notice tone="danger" className="mb-4">{`The transfer failed: ${payout.failure_reason}`}</Notice>
      )}
      {payout.settled_in && (
        <Notice className="mb-4">This is part of a later payout, so nothing is transferred for it.</Notice>
      )}
      {payout.lines.length > 0 && (
        <div className="mb-6">
          <PayoutStatement payout={payout} money={(amount) => formatAmount(amount, payout.currency)} />
        </div>
      )}
      <QueryState
        query={useQuery(payoutSplitsQuery(payout))}
        errorTitle="Failed to load order splits"
        empty={<p className="py-8 text-center text-ink-soft text-sm">No order splits in this period.</p>}
      >
        {(splits) => (
          <ResponsiveDataList
            label="Order splits"
            items={splits}
            columns={columnsOf(payout, zone)}
            rowKey={(split) => split.id}
            primary={orderOf}
            // The dialog's own height less its header and footer, so that only the list scrolls.
            maxHeight="calc(86dvh - 12rem)"
          />
        )}
      </QueryState>
    </Dialog>
  )
}
