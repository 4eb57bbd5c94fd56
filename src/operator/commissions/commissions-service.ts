/*
 * Reads and changes the commission rules, and asks the database which rule a sample sale would be
 * charged by. Each response goes through `unwrap`, so callers deal with data and not with response
 * objects. Callers that change a rule must invalidate `commissionRulesQuery` themselves.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'

/**
 * `category` comes from the join in the list query; the row returned after a creation lacks it.
 */
export type CommissionRule = Row<'marketplace_commissions'> & { category: { name: string } | null }
export type CommissionRuleFields = Pick<CommissionRule, 'name' | 'commission_type' | 'commission_value'> &
  Partial<Pick<CommissionRule, 'description' | 'priority' | 'tiers'>>

// The database audits these writes itself.
const rules = () => backendClient.from('marketplace_commissions')

const listCommissionRules = async () =>
  unwrap(
    await rules()
      .select('*, category:categories(name)')
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )

export const commissionRulesQuery = queryOptions({
  queryKey: ['operator', 'commission-rules'],
  queryFn: listCommissionRules,
})

/** Sent again with the same `id`, it returns the rule that the first call made. */
export async function createCommissionRule(rule: CommissionRuleFields & { id: string }) {
  const response = await rules().insert(rule).select().single()
  // The repeated id clashes with the stored row, which is then read back. If the clash was over
  // another column, no row has this id and `single()` reports an error.
  if (response.error && isUniqueViolation(response.error))
    return unwrap(await rules().select().eq('id', rule.id).single())
  return unwrap(response)
}

export async function setCommissionRuleActive(id: string, is_active: boolean): Promise<void> {
  // Asking for the row back turns an update that matched nothing into an error; otherwise it would
  // pass as a success.
  unwrap(await rules().update({ is_active }).eq('id', id).select('id').single())
}

export async function deleteCommissionRule(id: string): Promise<void> {
  // Deleting a rule that is already gone is no error.
  unwrap(await rules().delete().eq('id', id))
}

export async function resolveCommission(
  merchantId: string | null,
  categoryId: string | null,
  amount: number,
) {
  const sample = { p_merchant_store_id: merchantId, p_category_id: categoryId, p_amount: amount }
  return unwrap(await backendClient.rpc('resolve_commission', sample).single())
}
