import type { CurrencyDescriptor } from '@/foundation/money'
import { logAuditEvent } from '@/foundation/user-service'
import type { CartItem, StoreDetails } from '@/services/checkout/cart'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'

/** A committed sale, with all that its receipts say. */
export interface FinishedSale {
  saleId: string
  storeId: string
  cartItems: CartItem[]
  details: PosPaymentDetails
  /** As the sale records it. */
  actualPaymentMethod: string
  storeDetails: StoreDetails | null
  processedByName: string | null
  /** ISO 8601. */
  saleTimestamp: string
  /** Null for a walk-in sale. */
  customerName: string | null
  customerPhone: string | null
  currency: CurrencyDescriptor
}

const discountsOf = ({
  promotionDiscount,
  campaignDiscount,
  automationDiscount,
  giftCardDiscount,
}: PosPaymentDetails) => promotionDiscount + campaignDiscount + automationDiscount + giftCardDiscount

/** "Sale for 1,250 (walk-in) — 3 items, paid by cash, discounts 50" */
function summaryOf({ cartItems, details, customerName, actualPaymentMethod }: FinishedSale): string {
  const count = cartItems.length
  const discounts = discountsOf(details)
  const buyer = customerName ? `to ${customerName}` : '(walk-in)'
  const items = `${count} item${count === 1 ? '' : 's'}`
  const cut = discounts > 0 ? `, discounts ${discounts.toLocaleString()}` : ''
  return `Sale for ${details.total.toLocaleString()} ${buyer} — ${items}, paid by ${actualPaymentMethod}${cut}`
}

/** What follows a committed sale. Never rejects: the sale stands whatever happens here. */
export async function finishSale(sale: FinishedSale): Promise<void> {
  const { saleId, storeId, cartItems, details, actualPaymentMethod, customerName } = sale
  await logAuditEvent(storeId, {
    action: 'sale.completed',
    entityType: 'sales',
    entityId: saleId,
    entityLabel: `#${saleId}`,
    summary: summaryOf(sale),
    metadata: {
      total: details.total,
      item_count: cartItems.length,
      payment_method: actualPaymentMethod,
      discounts: discountsOf(details),
      customer_name: customerName,
    },
  })
}
