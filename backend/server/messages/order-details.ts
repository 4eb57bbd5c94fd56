import { itemNameOf } from '../../../src/services/online-orders/item-name.ts'
import type { Backend } from '../backend.ts'
import { orderButton } from '../storefront/order-link.ts'
import type { Trigger } from './templates.ts'

export interface MailedOrder {
  number: string
  in_storefront: boolean
  items: { name: string; variant: string | null; quantity: number; amount: string }[]
  others: string | null
  /** Given back without a return, which doesn't say for what. */
  refunded: string | null
}

/** An order's items, one a line, and what else its total has. */
export function orderLines({ items, others }: MailedOrder): string[] {
  const lines = items.map(
    ({ name, variant, quantity, amount }) => `${quantity} × ${itemNameOf(name, variant)}: ${amount}`,
  )
  return others && items.length ? [...lines, `Delivery, taxes and discounts: ${others}`] : lines
}

/** Whether an order has left the step that a message is about. */
const isPast = (trigger: Trigger, status: string) =>
  trigger === 'order_confirmation'
    ? !['pending', 'confirmed'].includes(status)
    : trigger !== 'order_refunded' && trigger !== `order_${status}`

/** An order's items, one a line, and the button that leads to the order. What has been returned isn't on its way. */
export async function describeOrder(backend: Backend, orderId: string, trigger: Trigger) {
  const [row] = await backend.database.query<{ found: MailedOrder; status: string; due: string | null }>(
    `select app.order_for_mail(o.id, only_kept => $2) as found, coalesce(o.order_status, 'pending') as status,
       case when o.marketplace_order_group_id is null and o.payment_status in ('pending', 'failed')
         then app.order_amount(o, s, o.total_amount) end as due
     from online_orders o join stores s on s.id = o.store_id where o.id = $1`,
    [orderId, trigger !== 'order_confirmation'],
  )
  if (!row) return { items: '', button: undefined, isPast: false }
  const { in_storefront, refunded } = row.found
  // Whoever pays on delivery had no confirmation, and needs to have the amount ready.
  const total = trigger === 'order_shipped' && row.due ? [`Total: ${row.due}`] : []
  // Other news than these give no total that all lines add up to.
  const lines =
    trigger === 'order_confirmation' || total.length
      ? [...orderLines(row.found), ...total]
      : [...orderLines({ ...row.found, others: null }), ...(refunded ? [`Refunded: ${refunded}`] : [])]
  return {
    items: lines.join('\n'),
    button: in_storefront
      ? await orderButton(backend, orderId, trigger === 'order_delivered' ? 'Review your order' : undefined)
      : undefined,
    isPast: isPast(trigger, row.status),
  }
}
