/*
 * Reads, saves and deletes a store's pricing rules, and looks up its customer tiers and places for
 * rule conditions. The rule reads start from one filtered query, so lists, single reads, live
 * rules and counts agree on which rules exist. The queries and the save made here first set the
 * store context. A save goes through one database function, starts the cache refreshes and then
 * reads the rule back; a delete starts the same refreshes once it has succeeded.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshPricingCache, refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { findPlaces } from '@/foundation/money/store-currency-service'
import { offerDay } from '@/services/marketing/offer-day'
import {
  calculateAdjustedPrice,
  isWithinTimeRestrictions,
  type PricingRule,
  type PricingRuleCondition,
  windowState,
} from '@/services/pricing/pricing-rules'
import { softDeleteRow } from '@/services/soft-deletion'

/** Fields left out keep their stored values, and so do the conditions. */
export type RuleChanges = RowChanges<'pricing_rules'> & { conditions?: PricingRuleCondition[] }

/**
 * Returns an unfinished query, to which getRules adds its order and getRuleWithConditions an id.
 * Conditions come oldest first within their rule.
 */
const selectRules = (storeId: string) =>
  backendClient
    .from('pricing_rules')
    .select('*, conditions:pricing_rule_conditions(*)')
    .eq('store_id', storeId)
    .eq('environment', 'production')
    .is('deleted_at', null)
    .order('created_at', { referencedTable: 'conditions' })

/** Of equal priorities the newest comes first, as it does on the storefront. */
async function getRules(storeId: string): Promise<PricingRule[]> {
  await setStoreContext(storeId)
  // The id settles ties of priority and creation time, so the order, and where the cap cuts it,
  // stays the same between reads.
  const rules = selectRules(storeId)
    .order('priority', { ascending: false })
    .order('created_at', { ascending: false })
    .order('id')
  return unwrap(await rules.limit(DEFAULT_QUERY_CAP), 'Error fetching pricing rules:')
}

/**
 * Gives null for a rule that is deleted, belongs to another store or has another environment, as
 * for an unknown id.
 */
async function getRuleWithConditions(storeId: string, ruleId: string): Promise<PricingRule | null> {
  await setStoreContext(storeId)
  return unwrap(await selectRules(storeId).eq('id', ruleId).maybeSingle(), 'Error fetching rule:')
}

/**
 * Nobody waits for these refreshes, so a save or delete can return before they are done.
 */
function refreshCaches(storeId: string): void {
  void refreshStoreInfoCache(storeId)
  void refreshPricingCache(storeId)
}

async function saveRule(storeId: string, { id, conditions, ...changes }: RuleChanges & { id: string }) {
  await setStoreContext(storeId)
  // Conditions left undefined drop out of the JSON that is sent, while an empty list is sent as
  // such.
  const parameters = { p_store_id: storeId, p_rule_id: id, p_changes: changes, p_conditions: conditions }
  unwrap(await backendClient.rpc('save_pricing_rule', parameters), 'Error saving rule:')
  refreshCaches(storeId)
  const savedRule = await getRuleWithConditions(storeId, id)
  if (!savedRule) throw new Error('Rule not found')
  return savedRule
}

const isLive = (rule: PricingRule) => rule.is_active && windowState(rule, offerDay()) === 'live'

export const PricingService = {
  getRules,
  getRuleWithConditions,
  getActiveRules: async (storeId: string) => (await getRules(storeId)).filter(isLive),
  /** Pass the same `id` when retrying, and the rule is created once. */
  createRule: (storeId: string, rule: RuleChanges & { id: string }) => saveRule(storeId, rule),
  updateRule: saveRule,

  async deleteRule(storeId: string, ruleId: string): Promise<void> {
    const { ok } = await softDeleteRow('pricing_rules', ruleId, storeId)
    if (!ok) throw new Error('This rule could not be deleted — it may already have been removed.')
    refreshCaches(storeId)
  },

  async getRuleStats(storeId: string) {
    const rules = await getRules(storeId)
    const today = offerDay()
    // Counts by dates alone, whereas `active` also needs is_active. Of a live rule, a switched-off
    // one within its window and an expired one, total is 3, active 1, expired 1 and scheduled 0.
    const count = (state: string) => rules.filter((rule) => windowState(rule, today) === state).length
    return {
      total: rules.length,
      active: rules.filter(isLive).length,
      expired: count('expired'),
      scheduled: count('scheduled'),
    }
  },

  async getCustomerTiers(storeId: string) {
    await setStoreContext(storeId)
    const tiers = backendClient
      .from('customer_tiers')
      .select('*')
      .eq('store_id', storeId)
      .eq('is_active', true)
    return unwrap(await tiers.order('sort_order').limit(DEFAULT_QUERY_CAP), 'Error fetching customer tiers:')
  },

  async searchLocations(query: string) {
    if (query.length < 3) return []
    // A failed lookup is logged and looks to the caller like no match.
    return findPlaces(query, 10).catch((error: unknown) => {
      console.error('Error searching locations:', error)
      return []
    })
  },

  calculateAdjustedPrice,
  isWithinTimeRestrictions,
  refreshPricingCache,
}

export const pricingRulesQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'pricing', 'rules'], queryFn: () => getRules(storeId), staleTime: 0 })
