import { toBaseAmount } from '@/services/pricing/price-conversion'
import {
  byPriority,
  calculateAdjustedPrice,
  isInForce,
  type PricingRule,
  priorityOf,
} from '@/services/pricing/pricing-rules'
import type { PricingChoices } from '../pricing-queries'

/** The kind of shopper whose prices are shown; a field that is not set is "All". */
export interface PricingPreviewContext {
  region: string
  rfmSegment: string
  customerTier: string
}

interface Product {
  id: string
  category_id: string | null
}

export const NO_CONTEXT: PricingPreviewContext = { region: 'All', rfmSegment: 'All', customerTier: 'All' }

export const contextParts = ({ region, rfmSegment, customerTier }: PricingPreviewContext) =>
  [region, rfmSegment, customerTier].filter((part) => part !== 'All')

export function targets({ applies_to, target_ids }: PricingRule, product: Product): boolean {
  if (applies_to === 'all') return true
  const id = (applies_to === 'product' && product.id) || (applies_to === 'category' && product.category_id)
  return Boolean(id && target_ids?.includes(id))
}

/** All kinds of condition that the rule has must fit the shopper; of one kind, one is enough. */
function isFor(context: PricingPreviewContext, { conditions }: PricingRule): boolean {
  const shopper: Partial<Record<string, string>> = {
    location_region: context.region,
    location_country: context.region,
    customer_segment: context.rfmSegment,
    customer_tier: context.customerTier,
  }
  const plain = (text = '') => text.trim().toLowerCase()
  const fits = (type: string) =>
    conditions.some((one) => one.condition_type === type && plain(one.value ?? '') === plain(shopper[type]))
  return conditions.every(({ condition_type }) => shopper[condition_type] !== 'All' && fits(condition_type))
}

/** The rules that hold now for such a shopper, who orders in this currency: `winnerOf` picks from them. */
export const rulesFor = (
  rules: readonly PricingRule[],
  context: PricingPreviewContext,
  currency: string,
  timeZone: string,
) =>
  byPriority(rules).filter(
    (rule) =>
      (!rule.currency_code || rule.currency_code === currency) &&
      isFor(context, rule) &&
      isInForce(rule, timeZone),
  )

/** The rule with its amount in the base currency; null without an exchange rate, when the storefront leaves it out. */
export function inBaseCurrency<
  Rule extends Pick<PricingRule, 'rule_type' | 'discount_value' | 'currency_code'>,
>(
  rule: Rule,
  { baseCurrency, currencies }: Pick<PricingChoices, 'baseCurrency' | 'currencies'>,
): Rule | null {
  if (!rule.rule_type.startsWith('fixed')) return rule
  const discount_value = toBaseAmount(rule.discount_value, rule.currency_code, baseCurrency, currencies)
  return discount_value === null ? null : { ...rule, discount_value }
}

/** What the storefront charges: a rule never raises a price, and a lower sale price holds. */
export const priceUnder = (
  { price, online_sale_price: sale }: { price: number; online_sale_price: number | null },
  rule?: Pick<PricingRule, 'name' | 'rule_type' | 'discount_value'> | null,
) => Math.min(price, sale || price, rule ? calculateAdjustedPrice(price, rule).adjusted_price : price)

/**
 * The first rule that targets the product, unless one of the same priority is cheaper and only one of the two is for the
 * shopper's tier or segment: nobody pays more for being the better customer.
 */
export function winnerOf(
  ranked: readonly PricingRule[],
  product: Product,
  priceWith: (rule: PricingRule) => number,
): PricingRule | undefined {
  const candidates = ranked.filter((rule) => targets(rule, product))
  const [first] = candidates
  const rival = candidates.find(
    (rule) =>
      first &&
      priorityOf(rule) === priorityOf(first) &&
      rule.conditions.length > 0 !== first.conditions.length > 0,
  )
  return first && rival && priceWith(rival) < priceWith(first) ? rival : first
}

export function filterableRules(ranked: readonly PricingRule[], context: PricingPreviewContext) {
  const withoutRegion = contextParts(context).length > 0 ? 1 : 5
  const limit = context.region === 'All' ? withoutRegion : 2
  return ranked.filter((rule) => rule.is_active && priorityOf(rule) >= 2 && priorityOf(rule) <= limit)
}
