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

const plain = (text?: string | null) => text?.trim().toLowerCase() ?? ''

/** All kinds of condition that the rule has must fit the shopper; of one kind, one is enough. */
function isFor(context: PricingPreviewContext, { conditions }: PricingRule): boolean {
  const shopper: Partial<Record<string, string>> = {
    location_region: context.region,
    location_country: context.region,
    customer_segment: context.rfmSegment,
    customer_tier: context.customerTier,
  }
  const fits = (type: string) =>
    conditions.some((one) => one.condition_type === type && plain(one.value) === plain(shopper[type]))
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

const audienceOf = ({ conditions }: PricingRule) =>
  [...new Set(conditions.map((one) => `${one.condition_type} ${plain(one.value)}`))].toSorted().join('\n')

/**
 * Of the product's rules of the first priority, the newest replaces older ones with the same conditions, and of those that are
 * left the cheapest holds: a customer who reaches another tier or segment loses no price by it.
 */
export function winnerOf(
  ranked: readonly PricingRule[],
  product: Product,
  priceWith: (rule: PricingRule) => number,
): PricingRule | undefined {
  const newest = new Map<string, PricingRule>()
  for (const rule of ranked.filter((one) => targets(one, product)))
    if (!newest.has(audienceOf(rule))) newest.set(audienceOf(rule), rule)
  const [first, ...others] = newest.values()
  return others
    .filter((rule) => first && priorityOf(rule) === priorityOf(first))
    .reduce((best, rule) => (best && priceWith(rule) >= priceWith(best) ? best : rule), first)
}

export function filterableRules(ranked: readonly PricingRule[], context: PricingPreviewContext) {
  const withoutRegion = contextParts(context).length > 0 ? 1 : 5
  const limit = context.region === 'All' ? withoutRegion : 2
  return ranked.filter((rule) => rule.is_active && priorityOf(rule) >= 2 && priorityOf(rule) <= limit)
}
