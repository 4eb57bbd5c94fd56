/*
 * Lists the goods of a replacement with their quantities. An item whose variant or product is
 * missing still appears, as “Unknown Product”.
 */
import { itemNameOf } from '@/services/online-orders/item-name'
import type { Replacement } from '@/services/returns/replacement'

export const ReplacementList = ({ replacement }: { replacement: Replacement }) => (
  <ul>
    {replacement.sale_items.map(({ id, quantity, variant }) => (
      <li key={id} className="text-ink">
        {`${quantity} × ${itemNameOf(variant?.product?.name ?? 'Unknown Product', variant?.name)}`}
      </li>
    ))}
  </ul>
)
