import { calculateAdjustedPrice, type PricingRule, priorityOf } from '@/services/pricing/pricing-rules'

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

/** The first active rule that targets the product, whatever its conditions. `ranked` is sorted by priority. */
export const assignedRule = (ranked: readonly PricingRule[], product: Product) =>
  ranked.find((rule) => rule.is_active && targets(rule, product))

/** For every dimension that the context sets, one of the rule's conditions must fit. */
function matchesPreviewContext({ conditions }: PricingRule, context: PricingPreviewContext): boolean {
  const plain = (text: string | null) => text?.trim().toLowerCase()
  const fits = (chosen: string, ...types: string[]) =>
    chosen === 'All' ||
    conditions.some((one) => types.includes(one.condition_type) && plain(one.value) === plain(chosen))
  return (
    conditions.length === 0 ||
    (fits(context.region, 'location_region', 'location_country') &&
      fits(context.rfmSegment, 'customer_segment') &&
      fits(context.customerTier, 'customer_tier'))
  )
}

/** The rule for someone who orders in this currency. Without a context only product overrides show. */
export function previewRule(
  ranked: readonly PricingRule[],
  product: Product,
  context: PricingPreviewContext,
  currency: string,
) {
  const hasContext = contextParts(context).length > 0
  const candidates = ranked.filter(
    (rule) =>
      (!rule.currency_code || rule.currency_code === currency) &&
      (hasContext
        ? matchesPreviewContext(rule, context)
        : rule.priority === 1 && rule.applies_to === 'product'),
  )
  return assignedRule(candidates, product)
}

/** What the storefront charges: a rule never raises a price, and a lower sale price holds. */
export const priceUnder = (
  { price, online_sale_price: sale }: { price: number; online_sale_price: number | null },
  rule?: Pick<PricingRule, 'name' | 'rule_type' | 'discount_value'>,
) => Math.min(price, sale || price, rule ? calculateAdjustedPrice(price, rule).adjusted_price : price)

export function filterableRules(ranked: readonly PricingRule[], context: PricingPreviewContext) {
  const withoutRegion = contextParts(context).length > 0 ? 1 : 5
  const limit = context.region === 'All' ? withoutRegion : 2
  return ranked.filter((rule) => rule.is_active && priorityOf(rule) >= 2 && priorityOf(rule) <= limit)
}
