/*
 * Counts a store's pending production proposals and wraps the count in a query that refetches
 * every minute while in use.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'

export async function countPendingProposals(storeId: string): Promise<number> {
  await setStoreContext(storeId)
  const response = await filterProduction(
    backendClient
      .from('ai_action_proposals')
      .select('id', { count: 'exact', head: true })
      .eq('store_id', storeId)
      .eq('status', 'pending'),
  )
  // The result is not needed: head: true asks for no rows, and the number is on the response
  // itself.
  unwrap(response)
  return response.count ?? 0
}

/** Apart from the other proposal services, since every page of the back office loads it. */
export const pendingProposalCountQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'proposals', 'count'],
    queryFn: () => countPendingProposals(storeId),
    refetchInterval: 60_000,
  })
