/*
 * Shows the buyer's sourcing orders and offers the steps that each order's state allows: paying,
 * approving receipt, disputing or cancelling. Approving and cancelling ask for confirmation first,
 * and disputing opens its own dialog. The three mutations here refresh the wholesale data, so the
 * rows and their buttons follow the backend's answer. Payment can leave the app for a checkout
 * page; on return, the `paid` search parameter picks the order whose payment is asked for again.
 */
import { Package } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { failureToast } from '@/shared/wholesale/failure-toast'
import type { Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { EscrowDisputeDialog } from './escrow-dispute-dialog'
import {
  approveSourcingEscrow,
  cancelSourcingEscrow,
  paySourcingEscrow,
  type SourcingEscrow,
  sourcingAmount,
} from './sourcing-service'

/**
 * Keyed by the order's status, not by its decision. A status without an entry gets an undefined
 * tone, so the badge falls back to its own default.
 */
const ESCROW_STATUS_BADGES: Record<string, Tone> = {
  pending_payment: 'warning',
  held: 'brand',
  released: 'success',
  disputed: 'danger',
  cancelled: 'danger',
}

/** While the payment processor hasn't confirmed that the money has moved. */
const MOVING: Record<string, string> = {
  released: 'releasing',
  refunded: 'refunding',
  partially_refunded: 'refunding',
  cancelled: 'cancelling',
}
/**
 * An order is moving from the moment a decision is recorded until its status catches up. With
 * status `held` and decision `released` it is moving; once both say `released`, or while the
 * decision is null, it is not.
 */
const isMoving = ({ status, decision }: SourcingEscrow) => decision !== null && decision !== status

/**
 * Text and tone can come from different fields: a `held` order decided as `released` reads
 * `releasing` but keeps the `brand` tone of `held`. A decision that MOVING doesn't list shows the
 * plain status.
 */
const statusOf = (row: SourcingEscrow) => (
  <B2bStatusBadge
    status={(isMoving(row) && MOVING[row.decision ?? '']) || row.status}
    tone={ESCROW_STATUS_BADGES[row.status]}
  />
)
/**
 * The title sits two joins away, on the request behind the quote, and either join may be empty.
 * The fallback keeps the row from losing its heading.
 */
const goodsOf = ({ quote }: SourcingEscrow) => quote?.request?.listing_title ?? 'Sourcing order'
const supplierOf = ({ quote }: SourcingEscrow) => quote?.request?.supplier_name

/** The decision stands once it is made; the money may follow later. */
const LATER = 'The payment processor has not confirmed it yet. We keep trying, and will mail you when it has.'

interface EscrowListProps {
  escrows: SourcingEscrow[]
  onShowRequests: () => void
}

export function EscrowList({ escrows, onShowRequests }: EscrowListProps) {
  const { confirm, dialog } = useConfirmDialog()
  // Holds the row as it was when the button was pressed, so a refresh of the list doesn't change
  // what the open dialog shows. Null means that no dialog is mounted.
  const [disputedEscrow, setDisputedEscrow] = useState<SourcingEscrow | null>(null)
  const common = { invalidates: [WHOLESALE_KEY], errorToast: failureToast('Could not complete') }
  const paying = useStoreMutation({
    ...common,
    mutationFn: paySourcingEscrow,
    // A URL in the answer means that the buyer still has to pay, so the browser leaves for it.
    // Without one the money is already held and the buyer stays here.
    onSuccess: ({ checkout_url }) => checkout_url && window.location.assign(checkout_url),
    // Gives false while there is a checkout URL, because announcing a funded escrow before the
    // buyer has paid would be untrue.
    successToast: ({ checkout_url }) =>
      !checkout_url && { title: 'Escrow funded', description: 'Held until you approve receipt.' },
  })
  const approving = useStoreMutation({
    ...common,
    mutationFn: approveSourcingEscrow,
    successToast: ({ decision }) => ({
      title: 'Receipt approved',
      description: decision ? LATER : 'Funds released to the supplier.',
    }),
  })
  const cancelling = useStoreMutation({
    ...common,
    mutationFn: cancelSourcingEscrow,
    // Covers three outcomes. `disputed` is tested first, since such an order isn't cancelled yet
    // and the supplier is asked. Otherwise a decision in the answer means that the money is still
    // to follow, and no decision means that the cancellation is complete.
    successToast: ({ status, decision }) => {
      if (status === 'disputed')
        return {
          title: 'Cancellation requested',
          description: 'We ask the supplier, and mail you the outcome.',
        }
      return decision ? { title: 'Order is being cancelled', description: LATER } : 'Order cancelled'
    },
  })

  // Back from the processor's page: asking to pay again has the backend check the payment.
  const [parameters, setParameters] = useSearchParams()
  // The id from the address counts only if it belongs to a loaded order that has a checkout
  // session. Until the orders arrive, or for an unknown id, this is undefined and the effect below
  // does nothing.
  const paidId = escrows.find(
    ({ id, checkout_session_id }) => checkout_session_id && id === parameters.get('paid'),
  )?.id
  const { mutate: pay, isIdle } = paying
  // Replacing the search parameters drops `paid`, so a reload or the back button doesn't ask for
  // the payment again, and keeps the buyer on the orders tab. The idle check stops a second call
  // when the effect reruns before the address has changed, or after a payment was started by hand.
  useEffect(() => {
    if (!paidId || !isIdle) return
    setParameters({ sourcing: 'orders' }, { replace: true })
    pay(paidId)
  }, [paidId, isIdle, pay, setParameters])

  // Quotes the net amount, which is what the supplier receives, whereas the list and the cancel
  // question show the gross amount that the buyer pays.
  async function approve({ id, currency, net_amount }: SourcingEscrow) {
    const message = `This releases ${sourcingAmount(currency, net_amount)} to the supplier and is final.`
    if (await confirm({ title: 'Approve receipt?', message, confirmLabel: 'Approve & release' }))
      approving.mutate(id)
  }
  // The wording depends on whether the money is held, but both cases send the same request. The
  // backend's answer then decides which toast appears.
  async function cancel({ id, status, currency, gross_amount }: SourcingEscrow) {
    const question =
      status === 'held'
        ? {
            title: 'Ask to cancel this order?',
            message: `The supplier may have shipped it, so we ask them first. Your payment of ${sourcingAmount(currency, gross_amount)} stays in escrow until that is decided.`,
            confirmLabel: 'Ask to cancel',
          }
        : {
            title: 'Cancel this order?',
            message: 'Anything you have paid goes back to your card.',
            confirmLabel: 'Cancel order',
          }
    if (await confirm({ ...question, cancelLabel: 'Keep order', tone: 'danger', undo: null }))
      cancelling.mutate(id)
  }
  // Returns null for an order that is moving or already settled or disputed, so that a second
  // decision can't be started from the row. An unpaid order can be paid or cancelled; a held one
  // can be approved, disputed or put up for cancellation.
  function actionsOf(row: SourcingEscrow) {
    if (isMoving(row) || (row.status !== 'pending_payment' && row.status !== 'held')) return null
    // Any of the three requests running for this row disables all of its buttons, so paying and
    // cancelling can't overlap. Other rows stay usable.
    const button = {
      size: 'sm',
      disabled: [paying, approving, cancelling].some((one) => one.pendingInput === row.id),
    } as const
    return (
      <>
        {row.status === 'held' ? (
          <>
            <Button {...button} variant="primary" onClick={() => approve(row)}>
              Approve receipt
            </Button>
            <Button {...button} className="text-danger-ink" onClick={() => setDisputedEscrow(row)}>
              Report a problem
            </Button>
          </>
        ) : (
          <Button {...button} variant="primary" onClick={() => pay(row.id)}>
            Pay into escrow
          </Button>
        )}
        <Button {...button} onClick={() => cancel(row)}>
          {row.status === 'held' ? 'Ask to cancel' : 'Cancel'}
        </Button>
      </>
    )
  }
  return (
    <>
      <ResponsiveDataList
        label="Sourcing orders"
        items={escrows}
        rowKey={(row) => row.id}
        primary={goodsOf}
        secondary={supplierOf}
        trailing={statusOf}
        columns={[
          {
            key: 'goods',
            header: 'Goods',
            mobile: 'hidden',
            className: 'min-w-56 max-w-72',
            cell: (row) => (
              <>
                <p className="whitespace-normal font-medium text-ink">
                  <span className="line-clamp-2">{goodsOf(row)}</span>
                </p>
                <p className="text-ink-faint text-xs">{supplierOf(row)}</p>
              </>
            ),
          },
          { key: 'quantity', header: 'Qty', numeric: true, cell: (row) => row.quantity.toLocaleString() },
          {
            key: 'amount',
            header: 'Amount',
            numeric: true,
            cell: (row) => sourcingAmount(row.currency, row.gross_amount),
          },
          { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
        ]}
        actions={actionsOf}
        empty={
          <EmptyState
            icon={<Package />}
            title="No sourcing orders yet"
            description="Accept a quote to create an escrow-protected order."
            action={<Button onClick={onShowRequests}>Show my requests</Button>}
          />
        }
      />
      {dialog}
      {disputedEscrow && (
        <EscrowDisputeDialog escrow={disputedEscrow} onClose={() => setDisputedEscrow(null)} />
      )}
    </>
  )
}
