/*
 * Shows one online order in full: its statuses, refunds, customer and address facts, custom
 * fields, items, replacements and the updates sent to the customer. The order and the actions on
 * it come from the parent; the dialog itself fetches only the notes and looks up the time zone,
 * permissions and custom field visibility. `mayHandle` from `moves` switches the whole view
 * between working on the order and reading it. Closing and messaging pass through the guard on the
 * custom fields, so both exits follow the same path.
 */
import { useQuery } from '@tanstack/react-query'
import { MessageSquare, Plus } from 'lucide-react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { feePlaceOf, formatAddressLines } from '@/foundation/locale/address-lines'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { OnlineOrder } from '@/services/online-orders/online-orders-service'
import { orderNotesQuery } from '@/services/online-orders/order-notes-service'
import { getOrderStatusLabel } from '@/services/online-orders/order-statuses'
import { CustomFieldsPanel } from '@/shared/custom-fields/custom-fields-panel'
import { useCustomFieldsVisible } from '@/shared/custom-fields/use-custom-fields-visible'
import { useDetailsGuard } from '@/shared/custom-fields/use-details-guard'
import { QueryState } from '@/shared/lists/query-state'
import {
  ORDER_STATUS_COLORS,
  OrderStatusBadge,
  PAYMENT_STATUS_COLORS,
} from '@/shared/online-orders/order-status-badge'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { OrderItems } from './order-items'
import { OrderRefunds } from './order-refunds'
import { type OrderMoves, OrderStatusSelect, PaymentStatusSelect } from './order-status-selects'
import { ReplacementsToSend } from './replacements-to-send'
import { SameGoodsNotice } from './same-goods-notice'

/**
 * The dialog changes no order itself: notes, part refunds and messages are callbacks for the
 * parent to carry out, and status changes go through `moves`.
 */
interface OrderDetailDialogProps {
  order: OnlineOrder
  moves: OrderMoves
  /**
   * Shows the message button as busy while the parent opens the conversation.
   */
  isOpeningThread: boolean
  onClose: () => void
  /**
   * Called directly, as is `onRefundPart`, whereas `onClose` and `onMessageCustomer` are handed to
   * `leave` first. A new callback that takes the user away from this dialog belongs with the
   * latter two.
   */
  onAddNote: () => void
  onRefundPart: () => void
  onMessageCustomer: () => void
}

export function OrderDetailDialog({
  order,
  moves,
  isOpeningThread,
  onClose,
  onAddNote,
  onRefundPart,
  onMessageCustomer,
}: OrderDetailDialogProps) {
  // Used for the order date and for the time on each note, so both read in the store's time zone,
  // not the browser's.
  const timeZone = useStoreTimezone()
  // Messaging has its own permission, checked apart from `mayHandle`: a user may be able to write
  // to the customer while the order stays read-only.
  const { mayDo } = usePermissions()
  // `mayHandle` picks selects or plain badges for the two statuses, makes the custom fields
  // editable and offers "Add note"; it is also passed on to the refunds section.
  // `isShippedByMarketplace` adds a badge and is passed on to the replacements section.
  const { mayHandle, isShippedByMarketplace } = moves
  // Store and order ids both come from the order itself, so the notes belong to the order on
  // screen whichever store is selected elsewhere.
  const notes = useQuery(orderNotesQuery(order.store_id, order.id))
  // `details` must stay attached to the custom fields panel, since it is the guard's link to what
  // was entered there. `leave` receives the action to run on the way out, and `dialog` has to be
  // rendered for the guard to be able to ask anything.
  const { details, leave, dialog } = useDetailsGuard()
  const hasCustomFields = useCustomFieldsVisible(order.store_id, 'online_orders')
  // Pairs of title and text, where a pair with empty text is dropped. Customer and shipping
  // address have fallback texts, so they always show, while an order without notes gets no "Notes"
  // section. Line breaks survive because the paragraph uses `whitespace-pre-line`: a name and a
  // phone number without an email give two lines. Titles serve as React keys, so they must stay
  // unique; pickup and delivery time share one entry and cannot both appear.
  const facts = [
    [
      'Customer',
      [order.customer_name, order.customer_email, order.customer_phone].filter(Boolean).join('\n') || '—',
    ],
    [
      'Shipping address',
      order.fulfillment_method === 'pickup'
        ? 'Pickup: the customer collects this order.'
        : formatAddressLines(order.shipping_address).join('\n') || 'No shipping address on this order.',
    ],
    ['Delivery fee for', feePlaceOf(order.shipping_address)],
    [order.fulfillment_method === 'pickup' ? 'Pickup time' : 'Delivery time', order.estimated_delivery],
    ['Billing address', formatAddressLines(order.billing_address).join('\n')],
    ['Notes', order.notes],
  ].filter(([, text]) => text)

  // The guard's dialog sits beside the order dialog, not inside it. Statuses appear once, as
  // selects or as badges; the badge row can therefore end up empty for a user who handles orders,
  // and `empty:hidden` then removes it. Each note's status label is looked up together with the
  // order, as the badge above does, and a note hidden from the customer is marked "Internal only".
  return (
    <>
      <Dialog
        size="lg"
        title={order.order_number}
        description={`Placed ${formatStoreDateTime(order.created_at, timeZone)}`}
        onClose={() => leave(onClose)}
        bodyClassName="flex flex-col gap-5 text-sm"
        footer={
          <>
            <Button onClick={() => leave(onClose)}>Close</Button>
            {mayDo('answer_customers') && (
              <Button
                variant="primary"
                icon={<MessageSquare />}
                busy={isOpeningThread}
                onClick={() => leave(onMessageCustomer)}
              >
                Message customer
              </Button>
            )}
          </>
        }
      >
        <SameGoodsNotice order={order} />
        {mayHandle && (
          // A choice is saved at once, so the first arrow key must scroll, not move the order on.
          <div data-autofocus tabIndex={-1} className="grid grid-cols-2 gap-3 outline-none sm:max-w-md">
            <div>
              <p className="mb-1 text-ink-soft">Order status</p>
              <OrderStatusSelect label="Order status" order={order} moves={moves} />
            </div>
            <div>
              <p className="mb-1 text-ink-soft">Payment</p>
              <PaymentStatusSelect label="Payment" order={order} moves={moves} />
            </div>
          </div>
        )}
        <div className="flex flex-wrap items-center gap-2 empty:hidden">
          {!mayHandle && (
            <>
              <OrderStatusBadge value={order.order_status} palette={ORDER_STATUS_COLORS} order={order} />
              <OrderStatusBadge value={order.payment_status} palette={PAYMENT_STATUS_COLORS} />
            </>
          )}
          {order.payment_method && <Badge>{paymentMethodLabel(order.payment_method)}</Badge>}
          {order.tracking_number && <Badge>{`Tracking ${order.tracking_number}`}</Badge>}
          {isShippedByMarketplace && <Badge tone="brand">Shipped by the marketplace</Badge>}
        </div>
        <OrderRefunds order={order} mayHandle={mayHandle} onRefundPart={onRefundPart} />
        <div className="grid gap-4 sm:grid-cols-3">
          {facts.map(([title, text]) => (
            <section key={title} className="min-w-0">
              <h3 className="mb-1 font-semibold text-ink">{title}</h3>
              <p className="whitespace-pre-line break-words text-ink-soft">{text}</p>
            </section>
          ))}
        </div>
        {hasCustomFields && (
          <CustomFieldsPanel
            storeId={order.store_id}
            entityType="online_orders"
            entityId={order.id}
            title="Additional details"
            readOnly={!mayHandle}
            ref={details}
          />
        )}
        <OrderItems order={order} />
        <ReplacementsToSend order={order} isShippedByMarketplace={isShippedByMarketplace} />
        <section className="flex flex-col gap-2">
          <div className="flex items-center justify-between">
            <h3 className="font-semibold text-ink">Customer updates</h3>
            {mayHandle && (
              <Button size="sm" icon={<Plus />} onClick={onAddNote}>
                Add note
              </Button>
            )}
          </div>
          <QueryState
            query={notes}
            loading={<ListRowsSkeleton rows={1} />}
            errorTitle="Could not load the notes"
            empty={
              <p className="text-ink-faint">
                Nothing sent yet.
                {mayHandle && ' Add a note to tell the customer what is happening with their order.'}
              </p>
            }
          >
            {(rows) => (
              <ul className="divide-y divide-line-soft">
                {rows.map((note) => (
                  <li key={note.id} className="flex flex-col gap-1.5 py-2.5">
                    <div className="flex flex-wrap items-center gap-2">
                      {note.to_status && (
                        <Badge tone="brand">{getOrderStatusLabel(note.to_status, order)}</Badge>
                      )}
                      {!note.is_customer_visible && <Badge tone="warning">Internal only</Badge>}
                      {note.messaged_at && <Badge tone="success">Sent as a message</Badge>}
                      <span className="ms-auto text-ink-faint text-xs">
                        {formatStoreDateTime(note.created_at, timeZone)}
                      </span>
                    </div>
                    <p className="whitespace-pre-wrap break-words text-ink">{note.body}</p>
                  </li>
                ))}
              </ul>
            )}
          </QueryState>
        </section>
      </Dialog>
      {dialog}
    </>
  )
}
