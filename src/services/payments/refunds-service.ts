import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

/** Money that goes back to a customer. Nothing here asks the payment provider for it. */
export type Refund = Row<'refunds'>

export type RefundOwner = { return_id: string } | { online_order_id: string }

async function listRefunds(storeId: string, owner: RefundOwner): Promise<Refund[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('refunds')
      .select('*')
      .match({ store_id: storeId, ...owner })
      .order('created_at')
      .order('id'),
  )
}

export const refundsQuery = (storeId: string, owner: RefundOwner) =>
  queryOptions({
    queryKey: [storeId, 'refunds', owner],
    queryFn: () => listRefunds(storeId, owner),
    staleTime: 0,
  })

/** Notes that staff have sent a refund, maybe in another way than it was paid, or that they haven't after all. */
export async function markRefundSent(
  storeId: string,
  { id, isSent, instead }: { id: string; isSent: boolean; instead?: 'cash' | 'transfer' },
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('mark_refund_sent', {
      p_store_id: storeId,
      p_refund_id: id,
      p_is_sent: isSent,
      p_in_cash: instead === 'cash',
      p_by_transfer: instead === 'transfer',
    }),
  )
}
