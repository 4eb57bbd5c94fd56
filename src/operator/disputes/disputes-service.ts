import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type MarketplaceDispute = Row<'marketplace_disputes'>
export type DisputeStatus = MarketplaceDispute['status']
export type DisputeRemedy = NonNullable<MarketplaceDispute['resolution']>

const disputes = () => backendClient.from('marketplace_disputes').select().eq('environment', 'production')

async function listMarketplaceDisputes(status: DisputeStatus | 'all') {
  const matching = status === 'all' ? disputes() : disputes().eq('status', status)
  return unwrap(await matching.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
}

export const disputesQuery = (status: DisputeStatus | 'all') =>
  queryOptions({ queryKey: ['operator', 'disputes', status], queryFn: () => listMarketplaceDisputes(status) })

const getMarketplaceDispute = async (id: string) => unwrap(await disputes().eq('id', id).maybeSingle())

export const disputeQuery = (id: string) =>
  queryOptions({
    queryKey: ['operator', 'dispute', id],
    queryFn: () => getMarketplaceDispute(id),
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
