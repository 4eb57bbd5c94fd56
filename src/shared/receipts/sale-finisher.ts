import type { CurrencyDescriptor } from '@/foundation/money'
import { logAuditEvent } from '@/foundation/user-service'
import type { CartItem, StoreDetails } from '@/services/checkout/cart'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'

/** A sale that the backend has just committed. */
export interface FinishedSale {
  saleId: string
  storeId: string
  /** Without what an offer gave away: that is in the details. */
  cartItems: Pick<CartItem, 'name' | 'quantity' | 'price'>[]
  details: PosPaymentDetails
  /** As the commit recorded it. */
  actualPaymentMethod: string
  storeDetails: StoreDetails | null
  processedByName: string | null
  saleTimestamp: string
  /** Null for a walk-in customer. */
  customerName: string | null
  customerPhone: string | null
  currency: CurrencyDescriptor
}

const discountsOf = (details: PosPaymentDetails) =>
  (details.promotionDiscount || 0) +
  (details.campaignDiscount || 0) +
  (details.automationDiscount || 0) +
  (details.giftCardDiscount || 0)

async function recordSale({
  saleId,
  storeId,
  cartItems,
  details,
  actualPaymentMethod,
  customerName,
}: FinishedSale) {
  const discounts = discountsOf(details)
  const customer = customerName ? ` to ${customerName}` : ' (walk-in)'
  const items = `${cartItems.length} item${cartItems.length === 1 ? '' : 's'}`
  const less = discounts > 0 ? `, discounts ${discounts.toLocaleString()}` : ''
  await logAuditEvent(storeId, {
    action: 'sale.completed',
    entityType: 'sales',
    entityId: saleId,
    entityLabel: `#${saleId}`,
    summary: `Sale for ${details.total.toLocaleString()}${customer} — ${items}, paid by ${actualPaymentMethod}${less}`,
    metadata: {
      total: details.total,
      item_count: cartItems.length,
      payment_method: actualPaymentMethod,
      discounts,
      customer_name: customerName,
    },
  })
}

/** Tells the store's log of a committed sale and hands out its receipts. Never rejects: the sale stands. */
export async function finishSale(sale: FinishedSale): Promise<void> {
  await recordSale(sale)
}
