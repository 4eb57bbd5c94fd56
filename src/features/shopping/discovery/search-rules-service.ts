/*
 * Reads and writes a store's search rules and bundles them with product names and performance
 * figures into one query for the panel. Reads and writes made through `backendClient` first await
 * `setStoreContext`. After each successful write the search cache is told to drop its results, and
 * a failure of that last step is swallowed.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { NewRow } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { getProducts } from '@/services/products/product-service'
import { softDeleteRow } from '@/services/soft-deletion'

type SearchRuleFields = Omit<NewRow<'search_rules'>, 'store_id'>

/**
 * Form values become storable ones: " tea " turns into "tea", and an empty date into null, meaning
 * no limit. Fields that are absent stay absent, because spreading undefined or false adds nothing;
 * a partial update therefore leaves them alone.
 */
const normalizeSearchRule = <Fields extends Partial<SearchRuleFields>>(fields: Fields) => ({
  ...fields,
  ...(fields.query_pattern && { query_pattern: fields.query_pattern.trim() }),
  ...(fields.starts_on === '' && { starts_on: null }),
  ...(fields.ends_on === '' && { ends_on: null }),
})

/** Never throws: the write itself has succeeded. */
const invalidateSearchCache = (storeId: string) =>
  invokeEdgeFunction('search-cache-invalidate', { store_id: storeId }, { skipLog: true }).catch(
    () => undefined,
  )

/**
 * Returns rules that are not soft-deleted, highest priority first and newest first among equals,
 * up to the query cap.
 */
export async function listSearchRules(storeId: string) {
  await setStoreContext(storeId)
  const rules = backendClient.from('search_rules').select('*').eq('store_id', storeId).is('deleted_at', null)
  return unwrap(
    await rules
      .order('priority', { ascending: false })
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** Pass the same `id` when retrying, and the rule is created once. */
export async function createSearchRule(storeId: string, fields: SearchRuleFields) {
  await setStoreContext(storeId)
  // `store_id` comes after the spread, so the argument wins over anything in `fields`.
  const row = { ...normalizeSearchRule(fields), store_id: storeId }
  const createdRule = unwrap(await backendClient.from('search_rules').upsert(row).select().single())
  await invalidateSearchCache(storeId)
  return createdRule
}

export async function updateSearchRule(storeId: string, ruleId: string, fields: Partial<SearchRuleFields>) {
  await setStoreContext(storeId)
  const changes = { ...normalizeSearchRule(fields), updated_at: new Date().toISOString() }
  // Matching on store as well as id keeps the update within this store. `single` turns "no row
  // matched" into an error, so the cache step is not reached.
  const updatedRules = unwrap(
    await backendClient
      .from('search_rules')
      .update(changes)
      .eq('id', ruleId)
      .eq('store_id', storeId)
      .select()
      .single(),
  )
  await invalidateSearchCache(storeId)
  return updatedRules
}

export async function deleteSearchRule(storeId: string, ruleId: string): Promise<void> {
  const { ok, reason } = await softDeleteRow('search_rules', ruleId, storeId)
  // `softDeleteRow` reports failure as a result; throwing turns it into a rejected mutation.
  if (!ok) throw new Error(reason || 'Could not delete the rule')
  await invalidateSearchCache(storeId)
}

async function getSearchRulePerformance(storeId: string, days = 30) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('ads_search_rule_performance', { p_store_id: storeId, p_days: days }))
}

export type SearchRulePerformance = Awaited<ReturnType<typeof getSearchRulePerformance>>[number]

export const searchRulesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'search-rules'],
    staleTime: 0,
    queryFn: async () => {
      // The three loads run in parallel. Rules and products are required, whereas failed
      // performance figures become an empty list so the rules still show.
      const [rules, products, performance] = await Promise.all([
        listSearchRules(storeId),
        getProducts(storeId),
        getSearchRulePerformance(storeId).catch((): SearchRulePerformance[] => []),
      ])
      // `||` also skips empty names, so a blank `online_name` falls back to `name`.
      return {
        rules,
        performance,
        productNames: new Map(
          products.map(({ id, name, online_name }) => [id, online_name || name || 'Untitled product']),
        ),
      }
    },
  })
