import type { CommissionRule } from './commissions-service'

type Ranked = Pick<
  CommissionRule,
  'id' | 'is_active' | 'priority' | 'merchant_store_id' | 'category_id' | 'created_at'
>

/**
 * The active rule that is charged wherever this one could be, so that this one never is: it covers the same sales or
 * more, and has a lower priority number, or the same one, scope and a later date.
 */
export function overridingRule<Rule extends Ranked>(rule: Rule, rules: Rule[]): Rule | undefined {
  return rules.find((other) => {
    const isSameScope =
      other.merchant_store_id === rule.merchant_store_id && other.category_id === rule.category_id
    const covers =
      (!other.merchant_store_id || other.merchant_store_id === rule.merchant_store_id) &&
      (!other.category_id || other.category_id === rule.category_id)
    const isNewer = Date.parse(other.created_at) > Date.parse(rule.created_at)
    return (
      other.is_active &&
      covers &&
      (other.priority < rule.priority || (other.priority === rule.priority && isSameScope && isNewer))
    )
  })
}
