/*
 * Holds the state for working on an order and the dialogs that belong to it. A chosen status or
 * payment status enters through moveOrder or movePayment, which write at once, ask first, or fill
 * a state slot that opens a dialog to finish the job. The writes come from useOrderWrites, and it
 * reports back when an order had changed in the meantime, so that an open composer can go on with
 * the current one. The order in the detail dialog comes from the URL or from local state and is
 * read by its id.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { fillOrderNoteTemplate } from '@/services/online-orders/note-tokens'
import { type OnlineOrder, orderQuery } from '@/services/online-orders/online-orders-service'
import {
  getOrderStatusLabel,
  isSent,
  isUnpaid,
  ORDER_STATUSES,
  type OrderStatus,
  PAYMENT_STATUSES,
} from '@/services/online-orders/order-statuses'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { platformRefundNote } from './order-amounts'
import { OrderDetailDialog } from './order-detail-dialog'
import { OrderNoteComposer, type OrderNoteEntry } from './order-note-composer'
import { OrderPaidDialog } from './order-paid-dialog'
import { PartialRefundDialog } from './partial-refund-dialog'
import { noteTokens, useOrderWrites } from './use-order-writes'

/**
 * Derived from the hook, so components that receive the actions follow any change to what it
 * returns.
 */
export type OrderActions = ReturnType<typeof useOrderActions>

/** What can be done with an order, and the dialogs for it. Render `dialogs` once. */
export function useOrderActions() {
  const storeId = useStoreId()
  const { store, storeName } = useCurrentStore()
  const isShippedByMarketplace = store?.fulfillment_mode === 'operator'
  const { mayDo } = usePermissions()
  const mayHandle = mayDo('handle_orders')
  const navigate = useNavigate()
  const { confirm, dialog } = useConfirmDialog()
  const [parameters, setParameters] = useSearchParams()
  const [viewedId, setViewedId] = useState<string | null>(null)
  // Without `toStatus` the composer writes a plain note; with it, saving also moves the order.
  const [composing, setComposing] = useState<{ order: OnlineOrder; toStatus?: OrderStatus } | null>(null)
  const [refunding, setRefunding] = useState<OnlineOrder | null>(null)
  const [paying, setPaying] = useState<OnlineOrder | null>(null)
  // The `order` parameter in the URL wins over the local id. Anything that opens another order
  // must therefore clear the parameter first, as `view` does.
  const selectedId = parameters.get('order') ?? viewedId
  // Disabled while no order is chosen, so the blank id is not requested. `selected` is undefined
  // as long as nothing was read and null when the order was not found; only null brings up the
  // "Order not found" dialog, and only once no read is running.
  const { data: selected, isFetching: isReading } = useQuery({
    ...orderQuery(storeId, selectedId ?? ''),
    enabled: Boolean(selectedId),
    meta: { errorToast: { title: 'Failed to load the order. Please try again.' } },
  })

  // Swaps in the current order only if the composer is still open for that same order, and keeps
  // the intended status. The next save then starts from the current order.
  const { write, addNote, prepareMessage, isSavedForOthers } = useOrderWrites((current) =>
    setComposing((open) => (open?.order.id === current.id ? { ...open, order: current } : open)),
  )

  const messageCustomer = (order: OnlineOrder) =>
    prepareMessage.mutate(order, {
      // Sends nothing itself: the text goes along as a prefill. It is encoded because a name such
      // as "Tom & Co" would otherwise cut the parameter off at the "&".
      onSuccess: ({ threadId, text }) =>
        threadId
          ? navigate(
              `/ecommerce?section=messaging&thread=${threadId}&order=${order.id}&prefill=${encodeURIComponent(text)}`,
            )
          : toast({
              variant: 'info',
              title: 'This order has no customer email, so there is no way to message them.',
            }),
    })

  // Choices that are unknown or equal to the present status do nothing. Moves other than a
  // cancellation only open the composer, and the status is written when that is saved or skipped.
  // A cancellation skips the composer and is written straight after the confirmation.
  async function moveOrder(order: OnlineOrder, choice: string) {
    const toStatus = ORDER_STATUSES.find((status) => status === choice)
    if (!toStatus || toStatus === order.order_status) return
    if (toStatus !== 'cancelled') return setComposing({ order, toStatus })
    // A partly refunded order counts as paid only if it has a `paid_at`. Without one, the
    // confirmation says nothing about a payment.
    const isPaid =
      order.payment_status === 'paid' || (order.payment_status === 'partially_refunded' && order.paid_at)
    const isPaidToPlatform = order.marketplace_order_group_id !== null || order.paid_to_platform
    const isHeldByPlatform = isPaid && isPaidToPlatform
    const refund = isHeldByPlatform
      ? 'goes back to them through the platform, less any refund or store credit that they already have'
      : 'is not refunded by this'
    // Once goods have left or money was refunded, what is put into stock may not be on the shelf,
    // so the wording asks for a different stock check.
    const goods =
      isSent(order) || order.refunds.length
        ? ' Goods that no return has brought back yet are put into stock: take off again what doesn’t come back, and what you had counted in by hand.'
        : ' Its goods are for sale again: take off the stock what is missing or damaged.'
    // The dialog drops the hint about reopening when the platform took the money and the order is
    // paid or refunded. A platform order that is still unpaid keeps it.
    const isConfirmed = await confirm({
      title: `Cancel order ${order.order_number}?`,
      message: `The customer will see this order as cancelled.${isPaid ? ` Their payment ${refund}.` : ''}${goods}`,
      confirmLabel: 'Cancel order',
      cancelLabel: 'Keep order',
      tone: 'danger',
      undo:
        isPaidToPlatform && (isPaid || order.payment_status === 'refunded')
          ? null
          : 'You can reopen it by choosing another status.',
    })
    if (isConfirmed) write.mutate({ order, changes: { order_status: toStatus } })
  }

  // Sorts a payment choice by what it needs: a partial refund opens its own dialog for the amount,
  // a first payment opens the paid dialog, and the rest is written here, some of it after a
  // confirmation.
  async function movePayment(order: OnlineOrder, choice: string) {
    const payment_status = PAYMENT_STATUSES.find((status) => status === choice)
    if (!payment_status || payment_status === order.payment_status) return
    if (payment_status === 'partially_refunded') return setRefunding(order)
    const isRefund = payment_status === 'refunded'
    // Its refunds stand, so there is nothing to ask: the backend says why.
    const isHeldByMarketplace = order.marketplace_order_group_id !== null
    // An order without `paid_at` is treated as not paid before, even if its status isn't unpaid,
    // so the paid dialog still comes up.
    const isFirstPayment = isUnpaid(order) || !order.paid_at
    if (payment_status === 'paid' && isFirstPayment && !isHeldByMarketplace) return setPaying(order)
    // The first part skips the question when no refund is being set and none of the order's
    // refunds would be undone. With two refunds on an order outside the marketplace, going back to
    // "paid" asks first; with none it is written directly.
    const isSure =
      (!isRefund && (order.refunds.length === 0 || isHeldByMarketplace)) ||
      (await confirm({
        title: `Mark ${order.order_number} as ${getOrderStatusLabel(payment_status).toLowerCase()}?`,
        message: isRefund
          ? `This changes the order’s payment record and its accounting position. It sends no money: the order then says what is still to be sent.${platformRefundNote(order)} It leaves the stock as it is: ${isSent(order) ? 'once all goods are back, cancel the order too' : 'cancel the order too, or it may still be sent'}.`
          : 'This takes the refunds of the order out of the books again, also what the customer already has back.',
        confirmLabel: 'Confirm',
        tone: 'danger',
        undo: isHeldByMarketplace ? null : 'You can change the payment status again.',
      }))
    // After refunding an order that had been paid, the detail dialog opens, since the confirmation
    // promised that the order says what is still to be sent.
    if (isSure)
      write.mutate(
        { order, changes: { payment_status } },
        { onSuccess: () => isRefund && order.paid_at && view(order.id) },
      )
  }

  /** Should either write fail, the composer stays open; both are safe to repeat. */
  async function saveNote(order: OnlineOrder, toStatus: OrderStatus | undefined, entry: OrderNoteEntry) {
    // The status goes first and is awaited: if it is refused, the error ends the function here and
    // the customer gets no note about a step that didn't happen.
    if (toStatus) await write.mutateAsync({ order, changes: { order_status: toStatus } })
    // Tokens are filled in at this point, so what is stored is the finished text. `fromStatus` is
    // only set when the note goes with a move.
    await addNote.mutateAsync({
      ...entry,
      body: fillOrderNoteTemplate(entry.body, noteTokens(order, storeName)),
      orderId: order.id,
      fromStatus: toStatus && order.order_status,
      toStatus,
    })
    // The writes take time, and the composer may by then be open for another order, which must
    // stay open.
    setComposing((open) => (open?.order.id === order.id ? null : open))
  }

  // Clears both places an order can be opened from. The other URL parameters are kept, and
  // `replace` keeps the Back button from opening the order again.
  function closeDetail() {
    setViewedId(null)
    if (!parameters.has('order')) return
    const rest = new URLSearchParams(parameters)
    rest.delete('order')
    setParameters(rest, { replace: true })
  }

  // closeDetail runs first to remove the URL parameter, which would otherwise hide the new id. It
  // also resets the local id, so setting that has to come last.
  function view(id: string) {
    closeDetail()
    setViewedId(id)
  }

  const moves = {
    mayHandle,
    isShippedByMarketplace,
    busyId: write.pendingInput?.order.id,
    moveOrder,
    movePayment,
  }
  const dialogs = (
    <>
      {selected && (
        <OrderDetailDialog
          order={selected}
          moves={moves}
          onClose={closeDetail}
          onAddNote={() => setComposing({ order: selected })}
          onRefundPart={() => setRefunding(selected)}
          isOpeningThread={prepareMessage.isPending}
          onMessageCustomer={() => messageCustomer(selected)}
        />
      )}
      {selected === null && !isReading && (
        <Dialog
          size="sm"
          title="Order not found"
          description="It was deleted, or belongs to another store."
          onClose={closeDetail}
          footer={<Button onClick={closeDetail}>Close</Button>}
        />
      )}
      {composing && (
        <OrderNoteComposer
          {...composing}
          tokens={noteTokens(composing.order, storeName)}
          isSavedForOthers={isSavedForOthers(composing.order, composing.toStatus)}
          onCancel={() => setComposing(null)}
          onSkip={() => {
            // Closes at once instead of waiting for the write as saveNote does. If the order turns
            // out to be outdated, no composer is open any more to receive the current one.
            setComposing(null)
            write.mutate({ order: composing.order, changes: { order_status: composing.toStatus } })
          }}
          onSave={(entry) => saveNote(composing.order, composing.toStatus, entry)}
        />
      )}
      {refunding && (
        <PartialRefundDialog
          order={refunding}
          onClose={() => setRefunding(null)}
          onRefunded={() => {
            // Goes from the finished refund to the order's detail, which is read by id rather than
            // taken from the copy held here.
            setRefunding(null)
            view(refunding.id)
          }}
        />
      )}
      {paying && (
        <OrderPaidDialog
          order={paying}
          onClose={() => setPaying(null)}
          onPaid={(changes) => {
            // The paid dialog only collects the changes; they go through the same write as other
            // moves, with its toasts and its check for outdated orders.
            setPaying(null)
            write.mutate({ order: paying, changes })
          }}
        />
      )}
      {dialog}
    </>
  )
  return { ...moves, view, dialogs }
}
