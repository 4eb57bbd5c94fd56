/*
 * Reads a store's score calculations and asks the backend for a new one. The query first reads the
 * history, and only when that is empty triggers an automatic refresh and reads again. The history
 * stops at 12 rows by default, which also limits what a view over a long period can show.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type CreditScoreCalculation = Row<'credit_score_calculations'>
export type HealthDetails = NonNullable<CreditScoreCalculation['component_details']>

export async function refreshBusinessHealth(storeId: string, trigger: 'manual' | 'automatic'): Promise<void> {
  try {
    // "Too soon" and "no sale yet" are routine answers, not system errors.
    await invokeEdgeFunction(
      'business-health-refresh',
      { store_id: storeId, trigger },
      { skipLog: ['too_soon', 'no_sales'] },
    )
  } catch (error) {
    // The refusal is recognised by its wording, so a reworded backend message would reach the user
    // as it stands.
    const text = getEdgeErrorMessage(error, 'Failed to refresh Business Health')
    throw new Error(/too soon/i.test(text) ? 'Please wait at least 1 hour between manual refreshes' : text)
  }
}

async function getCreditScoreHistory(storeId: string, limit = 12): Promise<CreditScoreCalculation[]> {
  // Awaited before the select, so that the context is in place when the query goes out.
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('credit_score_calculations')
      .select('*')
      .eq('store_id', storeId)
      .order('calculated_at', { ascending: false })
      .limit(limit),
    'Error fetching credit score history:',
  )
}

/** Newest first. A store without a score asks for its first, which is refused until it has made a sale. */
export const creditScoresQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'business-health'],
    queryFn: async () => {
      const history = await getCreditScoreHistory(storeId)
      if (history.length > 0) return history
      // A refused refresh resolves to the empty history instead of failing the query. Both
      // handlers sit in one `then`, so an error in the second read isn't swallowed and still
      // reaches the caller.
      return refreshBusinessHealth(storeId, 'automatic').then(
        () => getCreditScoreHistory(storeId),
        () => history,
      )
    },
    gcTime: 0,
  })
