/*
 * Works out which deductions to list for an order, from two sources: the structured breakdown in
 * its attribution and bracketed markers in its notes. Parsing is lenient, so malformed data yields
 * zeros or empty values rather than an error.
 */
import * as z from 'zod'
import type { OnlineOrder } from '@/services/online-orders/online-orders-service'

/**
 * Numeric strings are accepted, so "4.50" becomes 4.5; a missing or unreadable value becomes 0.
 */
const amount = z.coerce.number().catch(0)
const breakdownSchema = z.object({
  promotion_discount: amount,
  campaign_discount: amount,
  automation_discount: amount,
  gift_card_discount: amount,
  gift_card_code: z.string().catch(''),
  promotion_discounts: z.array(z.object({ promotion_id: z.string().catch('') })).catch([]),
})

type Discounted = Pick<OnlineOrder, 'attribution' | 'notes' | 'discount_amount'>

/**
 * Undefined when the attribution holds no breakdown object, which sends `deductionsOf` to the
 * plain discount line.
 */
const breakdownOf = ({ attribution }: Discounted) =>
  z.object({ discount_breakdown: breakdownSchema }).safeParse(attribution).data?.discount_breakdown

/**
 * An empty id maps to [], which `flatMap` drops.
 */
export const promotionIdsOf = (order: Discounted) =>
  breakdownOf(order)?.promotion_discounts.flatMap(({ promotion_id }) => promotion_id || []) ?? []

const withName = (label: string, name?: string) => (name ? `${label} — ${name}` : label)

/** What was taken off an order, from its discount breakdown and the markers in its notes. */
export function deductionsOf(order: Discounted, promotionNames = ''): { label: string; amount: number }[] {
  // "[STORE_CREDIT_APPLIED 12.50]" in the notes gives 12.5; no marker gives 0.
  const marked = (marker: string) =>
    Number(order.notes?.match(`\\[${marker}\\s+(\\d+(?:\\.\\d+)?)\\]`)?.[1] ?? 0)
  const storeCredit = marked('STORE_CREDIT_APPLIED')
  const promotionLabel = order.notes?.match(/\[PROMOTION\s+([^\]]*)\]/)?.[1]?.trim()
  const discount = order.discount_amount ?? 0
  // Keeps credit from being listed twice: with a discount of 10 and a credit marker of 10, the
  // discount line becomes 0 and is dropped, leaving "Store credit applied" 10. The tolerance of
  // 0.005 absorbs rounding.
  const isAllCredit = storeCredit > 0 && Math.abs(storeCredit - discount) < 0.005 && !promotionLabel

  const breakdown = breakdownOf(order)
  const itemized = breakdown
    ? [
        {
          label: withName('Promotion', promotionNames),
          amount: breakdown.promotion_discount + breakdown.campaign_discount + breakdown.automation_discount,
        },
        { label: withName('Gift card', breakdown.gift_card_code), amount: breakdown.gift_card_discount },
      ].filter((line) => line.amount > 0)
    : []
  return [
    ...(itemized.length > 0
      ? itemized
      : [{ label: withName('Discount', promotionLabel), amount: isAllCredit ? 0 : discount }]),
    { label: 'Gift card applied', amount: marked('GIFT_CARD_REDEEMED') },
    { label: 'Store credit applied', amount: storeCredit },
  ].filter((line) => line.amount !== 0)
}

/** Ends the questions before a refund: a customer at the counter would otherwise get the money twice. */
export const platformRefundNote = (
  order: Pick<OnlineOrder, 'marketplace_order_group_id' | 'paid_to_platform'>,
) =>
  order.marketplace_order_group_id || order.paid_to_platform
    ? ' The operator of the platform sends the money back, so pay nothing out yourself.'
    : ''
