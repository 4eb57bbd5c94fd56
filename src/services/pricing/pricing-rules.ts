/*
 * Decides when a pricing rule holds, how rules rank and what a rule does to a price. These are
 * separate steps: `isInForce` checks the switch, dates, days and hours, `byPriority` sorts, and
 * `calculateAdjustedPrice` works out one rule's result without consulting either. Conditions are
 * typed here but not evaluated.
 */
import type { Row } from '@/foundation/backend/records'
import { serverNow } from '@/foundation/runtime/server-clock'

export type PricingRuleCondition = Pick<Row<'pricing_rule_conditions'>, 'condition_type' | 'value'> &
  Partial<Pick<Row<'pricing_rule_conditions'>, 'operator' | 'value_array'>>
export type PricingRule = Row<'pricing_rules'> & { conditions: PricingRuleCondition[] }

/**
 * The same lower-case English names that `isWithinTimeRestrictions` compares with `apply_to_days`.
 */
export const WEEKDAY_KEYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']

export const PRICING_PRIORITY_OPTIONS = [
  { value: 1, label: 'P1 - Highest', description: 'VIP/Exclusive offers' },
  { value: 2, label: 'P2 - High', description: 'Premium customer deals' },
  { value: 3, label: 'P3 - Medium', description: 'Standard promotions' },
  { value: 4, label: 'P4 - Low', description: 'Fallback discounts' },
  { value: 5, label: 'P5 - Lowest', description: 'Default pricing' },
]

/**
 * A lower number wins, so a rule without a priority ranks with the lowest, 5.
 */
export const priorityOf = (rule: Pick<PricingRule, 'priority'>) => rule.priority ?? 5

/** The winner first; equal priorities keep their order. */
export const byPriority = (rules: readonly PricingRule[]) =>
  rules.toSorted((a, b) => priorityOf(a) - priorityOf(b))

export function discountText(
  { rule_type, discount_value }: Pick<PricingRule, 'rule_type' | 'discount_value'>,
  money: (amount: number) => string,
) {
  if (rule_type === 'percentage') return `${discount_value}%`
  if (rule_type === 'markup') return `+${discount_value}%`
  return rule_type === 'fixed_price' ? `Set to ${money(discount_value)}` : money(discount_value)
}

/** Applies the rule whatever its state, targets or conditions. Nothing is rounded. */
export function calculateAdjustedPrice<
  Rule extends Pick<PricingRule, 'name' | 'rule_type' | 'discount_value'>,
>(price: number, rule: Rule) {
  const value = rule.discount_value
  // All four results are computed and the rule's type picks one; an unknown type gives 0 and
  // leaves the price unchanged. A fixed amount is capped at the price: 50 off 30 takes 30.
  const discount =
    {
      percentage: (price * value) / 100,
      fixed_amount: Math.min(value, price),
      fixed_price: price - value,
      markup: -(price * value) / 100,
    }[rule.rule_type] ?? 0
  // A markup's discount is negative: 10% on 200 gives -20, and its absolute value is added to make
  // 220.
  const changedPrice = rule.rule_type === 'markup' ? price + Math.abs(discount) : price - discount
  // Only the adjusted price stops at 0, so 120% off 50 gives price 0 but a discount of 60. A fixed
  // price above the original raises it and makes the discount negative.
  return {
    original_price: price,
    adjusted_price: Math.max(0, rule.rule_type === 'fixed_price' ? value : changedPrice),
    discount_amount: discount,
    applied_rule: rule,
    rule_name: rule.name,
  }
}

/**
 * Compares text, so `today` must have the dates' own year-month-day form. A rule is still live on
 * its end date, and a missing date leaves that side open.
 */
export function windowState(rule: Pick<PricingRule, 'start_date' | 'end_date'>, today: string) {
  if (rule.start_date && rule.start_date > today) return 'scheduled'
  return rule.end_date && rule.end_date < today ? 'expired' : 'live'
}

/** In the device's time zone unless one is given. Both ends are inclusive, and a window that crosses midnight never holds. */
export function isWithinTimeRestrictions(
  rule: PricingRule,
  now = new Date(serverNow()),
  timeZone?: string,
): boolean {
  if (!rule.has_time_restrictions) return true
  const day = now.toLocaleDateString('en-US', { weekday: 'long', timeZone }).toLowerCase()
  // An empty or missing list of days means every day.
  if (rule.apply_to_days?.length && !rule.apply_to_days.includes(day)) return false
  // British format gives zero-padded 24-hour text, such as "09:05", which sorts in clock order.
  const time = now.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit', timeZone })
  // With either time missing, the rule holds all day.
  return !rule.start_time || !rule.end_time || (time >= rule.start_time && time <= rule.end_time)
}

/** Whether the storefront applies the rule at this moment of the store's time zone, to those whom it is for. */
export const isInForce = (rule: PricingRule, timeZone: string, now = new Date(serverNow())) =>
  Boolean(rule.is_active) &&
  windowState(rule, now.toLocaleDateString('sv-SE', { timeZone })) === 'live' &&
  isWithinTimeRestrictions(rule, now, timeZone)
