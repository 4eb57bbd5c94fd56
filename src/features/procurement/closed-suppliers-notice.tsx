/*
 * Warns about each closed supplier that still has an order to ship or an open invoice with this
 * buyer.
 */
import { isOpenInvoice } from '@/services/wholesale/invoice-rules'
import { isOrderToShip } from '@/services/wholesale/is-order-to-ship'
import type { Procurement } from '@/services/wholesale/procurement-service'
import { Notice } from '@/ui/notice'

/** Names the closed suppliers that still have something to deliver, or to be paid for. */
export function ClosedSuppliersNotice({ suppliers, orders, payables }: Procurement) {
  // Orders and payables are tied to suppliers by name. A name may occur several times here without
  // repeating a notice, because only its presence is tested.
  const openNames = [...orders.filter(isOrderToShip), ...payables.filter(isOpenInvoice)].map(
    ({ supplier_name }) => supplier_name,
  )
  return suppliers
    .filter(({ is_closed, supplier_name }) => is_closed && openNames.includes(supplier_name))
    .map(({ buyer_account_id, supplier_name }) => (
      <Notice key={buyer_account_id} tone="warning" title={`${supplier_name} is closed`}>
        It can’t take or ship orders here. Ask the supplier before you pay for goods that you don’t have yet.
      </Notice>
    ))
}
