/*
 * Words drafted gift cards, promotions, search rules and pricing rules as a title and a line of
 * short facts. Amounts go through the money function that the caller passes in. Except for search
 * rules, which always have both facts, the line is built by joined, which drops the parts that
 * don't apply.
 */
import type { Row } from '@/foundation/backend/records'
import { formatPeriod } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'
import { promotionFigure } from '@/services/marketing/promotion-rules'
import { discountText } from '@/services/pricing/pricing-rules'

/** A draft's description. */
export interface ProposalDetail {
  title: string
  recipient?: string | null
  meta: string | null
}

/** Writes an amount in the store's currency. */
export type Money = (amount: unknown) => string

/**
 * False, null and empty parts drop out. With nothing left, the empty join becomes null, so meta is
 * null and not empty text.
 */
const joined = (...parts: (string | false | null)[]) => parts.filter(Boolean).join(' · ') || null

export function describeGiftCard(
  card: Pick<Row<'gift_cards'>, 'value' | 'issued_to' | 'type' | 'minimum_purchase_amount' | 'expiry_date'>,
  money: Money,
): ProposalDetail {
  // A card without a type is titled by its amount and "gift card" alone. An empty issued_to
  // becomes null.
  return {
    title: [money(card.value), card.type, 'gift card'].filter(Boolean).join(' '),
    recipient: card.issued_to || null,
    meta: joined(
      Boolean(card.minimum_purchase_amount) && `min purchase ${money(card.minimum_purchase_amount)}`,
      formatPeriod(null, card.expiry_date),
    ),
  }
}

type PromotionDraft = Pick<
  Row<'promotions'>,
  'name' | 'type' | 'value' | 'min_purchase' | 'start_date' | 'end_date'
>

function offerText(promotion: PromotionDraft, money: Money): string {
  const { type } = promotion
  // Only these types carry a figure. Of the rest, 'bogo' has fixed words, another type is shown as
  // stored, and null gives empty text, which joined leaves out of the meta.
  if (type === 'discount' || type === 'percentage' || type === 'fixed')
    return `${promotionFigure(promotion, money)} off`
  return type === 'bogo' ? 'buy-one-get-one' : (type ?? '')
}

export function describePromotion(promotion: PromotionDraft, money: Money): ProposalDetail {
  // Also serves as the title of a promotion that has no name.
  const offer = offerText(promotion, money)
  return {
    title: promotion.name || offer,
    meta: joined(
      offer,
      Boolean(promotion.min_purchase) && `over ${money(promotion.min_purchase)}`,
      formatPeriod(promotion.start_date, promotion.end_date),
    ),
  }
}

/**
 * An action other than these two is titled "Boost".
 */
const SEARCH_ACTIONS: Record<string, string> = { pin: 'Show first', bury: 'Push down' }

export function describeSearchRule(
  rule: Pick<Row<'search_rules'>, 'query_pattern' | 'match_type' | 'action' | 'target_product_ids'>,
): ProposalDetail {
  const scope = rule.match_type === 'exact' ? 'exact search only' : 'any search containing it'
  return {
    title: `${SEARCH_ACTIONS[rule.action] ?? 'Boost'} for "${rule.query_pattern}"`,
    meta: `${formatCount(rule.target_product_ids.length, 'product')} · ${scope}`,
  }
}

export function describePricingRule(
  rule: Pick<
    Row<'pricing_rules'>,
    'name' | 'rule_type' | 'discount_value' | 'target_ids' | 'start_date' | 'end_date'
  >,
  money: Money,
): ProposalDetail {
  // Undefined for a null list and 0 for an empty one; both read as "all products".
  const targets = rule.target_ids?.length
  return {
    title: rule.name || 'Pricing rule',
    meta: joined(
      discountText(rule, money),
      !targets && 'all products',
      formatPeriod(rule.start_date, rule.end_date),
    ),
  }
}
