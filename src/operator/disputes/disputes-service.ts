import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'

export type MarketplaceDispute = Awaited<ReturnType<typeof listMarketplaceDisputes>>[number]
export type DisputeStatus = MarketplaceDispute['status']
export type DisputeRemedy = NonNullable<MarketplaceDispute['resolution']>

const listMarketplaceDisputes = async (status: string) =>
  unwrap(
    await backendClient
      .rpc('list_marketplace_disputes', { p_status: status === 'all' ? null : status })
      .limit(DEFAULT_QUERY_CAP),
  )

export const disputesQuery = (status: DisputeStatus | 'all') =>
  queryOptions({ queryKey: ['operator', 'disputes', status], queryFn: () => listMarketplaceDisputes(status) })

/** How the dispute stands now, which a list that has been open for a while may not show. */
export const disputeStandingQuery = (id: string) =>
  queryOptions({
    queryKey: ['operator', 'dispute', id],
    queryFn: async () =>
      unwrap(await backendClient.from('marketplace_disputes').select().eq('id', id).maybeSingle()),
    gcTime: 0,
  })

export async function setDisputeStatus(id: string, status: DisputeStatus): Promise<void> {
  unwrap(await backendClient.rpc('marketplace_dispute_set_status', { p_dispute_id: id, p_status: status }))
}

/** A `decision` in the result is recorded, and carried out once the payment processor answers. */
export async function adjudicateDispute(id: string, remedy: DisputeRemedy, amount?: number) {
  try {
    const verdict = { action: 'adjudicate', dispute_id: id, remedy, amount }
    return await invokeEdgeFunction<{ decision?: string }>('sourcing-escrow', verdict)
  } catch (error) {
    // The operator needs the reason of a refusal, not the standard apology.
    throw new Error(getEdgeErrorMessage(error, 'Unknown error'), { cause: error })
  }
}
