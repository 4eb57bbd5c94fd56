/*
 * Gives each purchase order the buttons that its status allows, and gives the page the dialogs
 * behind them. An issued order can be confirmed or cancelled, a finished one shows only a word,
 * and the others can have a fulfilment recorded. Confirming checks the stock first and may ask a
 * question midway, whereas cancelling asks before its mutation starts. Recording a fulfilment
 * first loads what has already shipped, and the loaded data opens the dialog.
 */
import { Link } from 'react-router'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { REPORTED_PAYMENT_NOTE } from '@/services/wholesale/invoice-rules'
import {
  type B2BPurchaseOrder,
  cancelWholesalePurchaseOrder,
  confirmWholesalePurchaseOrder,
  getFulfilledQuantities,
  getOrderShortages,
} from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Button, buttonStyles } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { RecordFulfilmentDialog } from './record-fulfilment-dialog'
import { TakeBackButton } from './take-back-button'

/**
 * In an English locale a line reads like "Mug: 1,200 ordered, 300 available."
 */
const shortageText = ({ name, ordered, available }: Awaited<ReturnType<typeof getOrderShortages>>[number]) =>
  `${name}: ${ordered.toLocaleString()} ordered, ${available.toLocaleString()} available.`

/** The buttons of an order, and the dialogs that they open. */
export function useOrderActions() {
  const { confirm, dialog } = useConfirmDialog()
  const confirming = useStoreMutation({
    // The question is asked inside the mutation, so the order stays the pending input while the
    // dialog is open and its buttons stay blocked until the answer is in.
    mutationFn: async (storeId, { id, po_number }: B2BPurchaseOrder) => {
      const shortages = await getOrderShortages(storeId, id)
      const isAgreed =
        shortages.length === 0 ||
        (await confirm({
          title: `Confirm ${po_number} for more than you have?`,
          message: `${shortages.map(shortageText).join(' ')} It can only ship in full once you restock.`,
          confirmLabel: 'Confirm anyway',
        }))
      // A refusal makes the mutation succeed with false instead of failing, so no error toast
      // appears and nothing is confirmed.
      return isAgreed && confirmWholesalePurchaseOrder(storeId, id)
    },
    invalidates: [WHOLESALE_KEY],
    // False, from a refused question, is passed through here in place of a toast, since no invoice
    // was issued.
    successToast: (invoice) =>
      invoice && {
        title: 'Purchase order confirmed',
        description: `Invoice ${invoice.invoice_number} issued. It isn't mailed, so tell the buyer.`,
      },
    // The title depends on whether the error's message contains the credit limit code;
    // failureToast then builds the toast from the same error.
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
  // Used as a loader that a click starts. The order travels along with the quantities, so that the
  // result can be spread straight into the dialog's props, and reset closes the dialog by clearing
  // it.
  const shipping = useStoreMutation({
    mutationFn: async (storeId, order: B2BPurchaseOrder) => ({
      order,
      alreadyShipped: await getFulfilledQuantities(storeId, order.id),
    }),
    errorToast: failureToast('Could not load fulfilment history'),
  })

  async function cancel({ id, po_number, buyer_email, is_reported_paid }: B2BPurchaseOrder) {
    const title = `Cancel purchase order ${po_number}?`
    const mailNote = buyer_email ? ' The buyer is told by email.' : ''
    const message = `Only an unconfirmed PO can be cancelled.${mailNote}${is_reported_paid ? REPORTED_PAYMENT_NOTE : ''}`
    if (
      await confirm({
        title,
        message,
        confirmLabel: 'Cancel PO',
        cancelLabel: 'Keep PO',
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
    // Whatever is neither issued, fulfilled nor cancelled ends here, partially fulfilled orders
    // included, so fulfilments can be recorded one after another.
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
    // The two mutations take different inputs, the whole order and the bare id, hence the uneven
    // reads. Either one pending for this order blocks both of its buttons, while other rows stay
    // usable.
    const isBusy = [confirming.pendingInput?.id, cancelling.pendingInput].includes(order.id)
    return (
      <>
        {order.awaits_approval ? (
          <Link to="/b2b/approvals" className={buttonStyles({ size: 'sm' })}>
            Awaiting approval
          </Link>
        ) : (
          <Button
            size="sm"
            variant="primary"
            data-deliberate
            busy={isBusy}
            onClick={() => confirming.mutate(order)}
          >
            Confirm
          </Button>
        )}
        <TakeBackButton disabled={isBusy} onClick={() => cancel(order)}>
          Cancel
        </TakeBackButton>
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
