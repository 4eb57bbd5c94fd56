/*
 * Turns a cart, the payment details and the actor into the snake_case object that createPosSale
 * sends to the backend. Totals and taxes are copied from the details as the checkout showed them;
 * the cost of the goods, the cart subtotal and the sum of the discounts are worked out here. Each
 * cart line passes through saleItem, which puts the main fields at the top and the whole line
 * under item; free lines get the same shape.
 */
import type { Json } from '@/foundation/backend/database'
import { type CartItem, cartSubtotal, lineAmount, variantLabel } from '@/services/checkout/cart'
import { resolveSalePaymentMethod } from '@/services/sales/sales-service'

export type OfferName = {
  id: string
  name: string
  type: string
}

/** What an offer gave away, as the sale and its receipt tell it. */
export type FreeLine = {
  /**
   * This, productId and name reach the payload inside the nested item, while variantId and
   * quantity are also lifted to the top of the free line.
   */
  originalProductId: string
  /** The free line's own id. */
  productId: string
  variantId: string
  name: string
  quantity: number
  /** The codes of its units, where each has its own. */
  scannedBarcodes?: string[]
}

/** How a sale was paid, with the figures that the cashier and the customer saw. */
export interface PosPaymentDetails {
  /** The idempotency key, created when the checkout opened. */
  checkoutKey: string
  method: string
  provider: string
  /** The processor's reference; null for cash. */
  reference: string | null
  paystackChannel?: string
  amountPaid?: number
  /**
   * Recorded for cash alone: with another method the payload says 0, even if a figure stands here.
   */
  change?: number
  type?: 'stk' | 'c2b'
  phoneNumber?: string
  c2bPaymentId?: string | null
  transactionId?: string | null
  total: number
  tax: number
  subtotalBeforeTax: number
  pricesIncludeTax: boolean
  promotionDiscount: number
  campaignDiscount: number
  automationDiscount: number
  giftCardDiscount: number
  /** In percent; null where the goods have different rates. */
  taxRate: number | null
  taxBreakdown: Json | null
  taxSource: string | null
  /**
   * Null leaves used_gift_cards empty, whatever giftCardDiscount says.
   */
  giftCardId: string | null
  giftCardCode: string | null
  automationRuleId: string | null
  automationRuleName: string | null
  appliedPromotions: OfferName[]
  appliedCampaigns: OfferName[]
  /**
   * Entries with an empty id are dropped from the payload, here and in campaignDiscounts.
   */
  promotionDiscounts: { promotionId: string; discount: number }[]
  campaignDiscounts: { campaignId: string; discount: number }[]
  freeItems: FreeLine[]
}

/** Who rings the sale up. */
export interface SaleActor {
  createdBy: string | null
  processedByName: string | null
  userStoreRole: string | null
}

/**
 * Takes refused and before off the line, so neither reaches the payload. A line tracked by barcode
 * with codes ['new'] gets scanned_barcodes at the top; with no codes, or tracked by quantity, the
 * field is absent rather than empty, because spreading false, 0 or undefined adds nothing.
 */
function saleItem({ refused: _, before: __, ...line }: CartItem) {
  const isCoded = line.tracking_mode === 'barcode' && line.scannedBarcodes?.length
  return {
    variant_id: line.variant_id,
    quantity: line.quantity,
    price: line.price,
    subtotal: lineAmount(line),
    tracking_mode: line.tracking_mode || 'quantity',
    ...(isCoded && { scanned_barcodes: line.scannedBarcodes }),
    item: {
      ...line,
      variant_name: variantLabel(line),
    },
  }
}

/** The sale as the backend commits it. */
export function buildPosSalePayload(
  cart: CartItem[],
  method: string,
  details: PosPaymentDetails,
  customerId: string | null,
  actor: SaleActor,
) {
  // Every use of these four falls back to 0, so a missing one cannot turn total_discounts into
  // NaN: 4, 3, 2 and 10 give 19. In the same way a line without a usable cost_price adds 0 to
  // total_cogs. The customer 'walkin' is the till's word for nobody in particular and is sent as
  // null, like an empty id.
  const { promotionDiscount, campaignDiscount, automationDiscount, giftCardDiscount } = details
  return {
    checkout_key: details.checkoutKey,
    customer_id: !customerId || customerId === 'walkin' ? null : customerId,
    total: details.total,
    subtotal_before_tax: details.subtotalBeforeTax,
    tax_amount: details.tax,
    tax_breakdown: details.taxBreakdown ?? null,
    tax_source: details.taxSource ?? null,
    total_cogs: cart.reduce((sum, line) => sum + (Number(line.cost_price) || 0) * line.quantity, 0),
    gift_card_amount: giftCardDiscount || 0,
    gift_card_id: details.giftCardId,
    c2b_payment_id: details.c2bPaymentId ?? null,
    automation_reward: automationDiscount || 0,
    payment_method: resolveSalePaymentMethod(method, details),
    payment_provider: details.provider || 'manual',
    payment_reference: details.reference ?? null,
    paystack_channel: details.paystackChannel ?? null,
    change: details.method === 'cash' && typeof details.change === 'number' ? details.change : 0,
    applied_promotions: details.appliedPromotions,
    applied_campaigns: details.appliedCampaigns,
    used_gift_cards: details.giftCardId
      ? [{ id: details.giftCardId, code: details.giftCardCode ?? 'N/A', amount_used: giftCardDiscount || 0 }]
      : [],
    applied_automation_rules: details.automationRuleId
      ? [
          {
            id: details.automationRuleId,
            name: details.automationRuleName ?? 'Automation Rule',
            reward: automationDiscount || 0,
          },
        ]
      : [],
    discount_breakdown: {
      subtotal: cartSubtotal(cart),
      promotions_total: promotionDiscount || 0,
      campaigns_total: campaignDiscount || 0,
      automation_total: automationDiscount || 0,
      gift_cards_total: giftCardDiscount || 0,
      total_discounts:
        (promotionDiscount || 0) +
        (campaignDiscount || 0) +
        (automationDiscount || 0) +
        (giftCardDiscount || 0),
      final_total: details.total,
    },
    promotion_discounts: details.promotionDiscounts
      .filter(({ promotionId }) => promotionId)
      .map(({ promotionId, discount }) => ({ promotion_id: promotionId, discount })),
    campaign_discounts: details.campaignDiscounts
      .filter(({ campaignId }) => campaignId)
      .map(({ campaignId, discount }) => ({ campaign_id: campaignId, discount })),
    created_by: actor.createdBy,
    processed_by_name: actor.processedByName,
    user_store_role: actor.userStoreRole,
    items: cart.map(saleItem),
    free_items: (details.freeItems ?? []).map((item) => ({
      variant_id: item.variantId,
      quantity: item.quantity,
      ...(item.scannedBarcodes?.length && { scanned_barcodes: item.scannedBarcodes }),
      item: { ...item, isFreeItem: true },
    })),
  }
}

/**
 * Derived from the builder, so a field added or renamed there changes this type too.
 */
export type PosSalePayload = ReturnType<typeof buildPosSalePayload>
