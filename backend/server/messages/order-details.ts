import { itemNameOf } from '../../../src/services/online-orders/item-name.ts'
import type { Backend } from '../backend.ts'
import type { Trigger } from './templates.ts'

interface MailedOrder {
  number: string
  in_storefront: boolean
  items: { name: string; variant: string | null; quantity: number; amount: string }[]
  others: string | null
}

/** An order's items, one a line, and the button that leads to the order in its shopper's account. */
export async function describeOrder({ database, settings }: Backend, orderId: string, trigger: Trigger) {
  const [row] = await database.query<{ found: MailedOrder | null }>(
    'select app.order_for_mail($1) as found',
    [orderId],
  )
  if (!row?.found) return { items: '', button: undefined }
  const { number, in_storefront, items, others } = row.found
  const lines = items.map(
    ({ name, variant, quantity, amount }) => `${quantity} × ${itemNameOf(name, variant)}: ${amount}`,
  )
  if (others && items.length) lines.push(`Delivery, taxes and discounts: ${others}`)
  const isReview = trigger === 'order_delivered'
  const address = new URLSearchParams({ tab: 'orders', order: number, ...(isReview && { review: 'true' }) })
  return {
    items: lines.join('\n'),
    button: in_storefront
      ? {
          label: isReview ? 'Review your order' : 'View your order',
          url: `${settings.storefrontUrl}/account?${address}`,
        }
      : undefined,
  }
}
