/*
 * Reads and writes a store's tiers and assigns customers to them. Each function first awaits
 * `setStoreContext`, then sends its request and passes the reply through `unwrap`. Customers refer
 * to a tier by name, so counts and assignments go by the lower-case name, while updates and
 * deletions of a tier go by id.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import type { NewRow, Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type CustomerTier = Row<'customer_tiers'>
export type TierFormValues = { name: string; description: string; color: string }

async function getTiers(storeId: string) {
  await setStoreContext(storeId)
  // Neither request needs the other's result, so they run side by side once the store context is
  // set.
  const [tiers, tierCounts] = await Promise.all([
    backendClient
      .from('customer_tiers')
      .select('*')
      .eq('store_id', storeId)
      .order('sort_order')
      .limit(DEFAULT_QUERY_CAP),
    backendClient.rpc('customer_tier_counts', { p_store_id: storeId }),
  ])
  // Keyed by lower-case tier name, with '' for customers without one.
  const counts = new Map(
    unwrap(tierCounts, 'Error fetching data:').map(({ tier, customers }) => [tier, customers]),
  )
  // Counts of gold 3 and '' 7 give the tier "Gold" 3, a total of 10 and 7 untiered. A name whose
  // tier was deleted still adds to the total, and a tier without a count gets 0.
  return {
    tiers: unwrap(tiers, 'Error fetching data:').map((tier) => ({
      ...tier,
      customer_count: counts.get(tier.name.toLowerCase()) ?? 0,
    })),
    total: [...counts.values()].reduce((sum, count) => sum + count, 0),
    untiered: counts.get('') ?? 0,
  }
}

export const tiersQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'tiers'],
    queryFn: () => getTiers(storeId),
    staleTime: 0,
  })

async function getTierCustomers(storeId: string) {
  await setStoreContext(storeId)
  const customers = backendClient.from('customers').select('id, name, email, tier').eq('store_id', storeId)
  return unwrap(
    await filterProduction(customers).order('name').limit(DEFAULT_QUERY_CAP),
    'Error fetching data:',
  )
}

/**
 * The key extends that of `tiersQuery`, so invalidating the tiers reaches the members too.
 */
export const tierCustomersQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'customers', 'tiers', 'members'],
    queryFn: () => getTierCustomers(storeId),
    staleTime: 0,
  })

/** All of them or none. */
export async function createTiers(storeId: string, tiers: Omit<NewRow<'customer_tiers'>, 'store_id'>[]) {
  await setStoreContext(storeId)
  const rows = tiers.map((tier) => ({ ...tier, store_id: storeId }))
  // One upsert carries all the rows, and sending the same ids again overwrites them.
  unwrap(await backendClient.from('customer_tiers').upsert(rows), 'Error saving tier:')
}

export async function updateTier(
  storeId: string,
  { id, ...values }: Partial<TierFormValues> & { id: string },
) {
  await setStoreContext(storeId)
  const update = backendClient.from('customer_tiers').update(values).match({ id, store_id: storeId })
  // `single` makes it an error when no row matches, so an update to a tier that is gone doesn't
  // pass as saved.
  unwrap(await update.select('id').single(), 'Error saving tier:')
}

export async function deleteTier(storeId: string, id: string) {
  await setStoreContext(storeId)
  // No row is asked for in return, so deleting a tier that is already gone is not an error.
  unwrap(
    await backendClient.from('customer_tiers').delete().match({ id, store_id: storeId }),
    'Error deleting tier:',
  )
}

/** Resolves to the number of customers assigned. */
export async function assignTier(
  storeId: string,
  { tier, customerIds }: { tier: string; customerIds: string[] },
) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('assign_customer_tier', {
      p_store_id: storeId,
      p_customer_ids: customerIds,
      p_tier: tier.toLowerCase(),
    }),
    'Error assigning tier:',
  )
}
