import { itemNameOf } from '../../../src/services/online-orders/item-name.ts'
import type { Backend } from '../backend.ts'
import type { Trigger } from './templates.ts'

export interface MailedOrder {
  number: string
  in_storefront: boolean
  items: { name: string; variant: string | null; quantity: number; amount: string }[]
  others: string | null
}

/** An order's items, one a line, and what else its total has. */
export function orderLines({ items, others }: MailedOrder): string[] {
  const lines = items.map(
    ({ name, variant, quantity, amount }) => `${quantity} × ${itemNameOf(name, variant)}: ${amount}`,
  )
  return others && items.length ? [...lines, `Delivery, taxes and discounts: ${others}`] : lines
}

/** An order's items, one a line, and the button that leads to the order in its shopper's account. */
export async function describeOrder({ database, settings }: Backend, orderId: string, trigger: Trigger) {
  const [row] = await database.query<{ found: MailedOrder | null }>(
    'select app.order_for_mail($1) as found',
    [orderId],
  )
  if (!row?.found) return { items: '', button: undefined }
  const { number, in_storefront, others } = row.found
  const isReview = trigger === 'order_delivered'
  const address = new URLSearchParams({ tab: 'orders', order: number, ...(isReview && { review: 'true' }) })
  return {
    // Only the confirmation gives the total that these add up to.
    items: orderLines({ ...row.found, others: trigger === 'order_confirmation' ? others : null }).join('\n'),
    button: in_storefront
      ? {
          label: isReview ? 'Review your order' : 'View your order',
          url: `${settings.storefrontUrl}/account?${address}`,
        }
      : undefined,
  }
}
