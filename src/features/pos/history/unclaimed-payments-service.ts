import { queryOptions, skipToken } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap } from '@/foundation/backend/unwrap'

export interface PaymentFilter {
  isSettled: boolean
}

/** One page of the payments that no sale has, or of those that staff have settled. */
async function getPayments(storeId: string, { filters, from, to }: PageRequest<PaymentFilter>) {
  await setStoreContext(storeId)
  const rows = unwrap(
    await backendClient.rpc('find_payments', {
      p_store_id: storeId,
      p_settled: filters.isSettled,
      p_offset: from,
      p_limit: to - from + 1,
    }),
  )
  return { rows, count: rows[0]?.found ?? 0 }
}

export type ListedPayment = Awaited<ReturnType<typeof getPayments>>['rows'][number]

export const paymentsQuery = (storeId: string | null, request: PageRequest<PaymentFilter>) =>
  queryOptions({
    queryKey: [storeId, 'unclaimed-payments', request],
    queryFn: storeId ? () => getPayments(storeId, request) : skipToken,
    staleTime: 0,
  })

/** The sales that a payment may have been for, since they were recorded as paid in cash. */
export const salesToTieQuery = (storeId: string | null, { id }: ListedPayment) =>
  queryOptions({
    queryKey: [storeId, 'unclaimed-payments', 'sales', id],
    queryFn: storeId
      ? async () => {
          await setStoreContext(storeId)
          const search = { p_store_id: storeId, p_payment_id: id }
          return unwrap(await backendClient.rpc('find_sales_to_tie', search))
        }
      : skipToken,
  })

interface Resolution {
  payment: ListedPayment
  /** Null lists the payment as unclaimed again. */
  outcome: 'returned' | 'elsewhere' | 'tied' | null
  saleId?: string
}

export async function resolvePayment(
  storeId: string,
  { payment, outcome, saleId }: Resolution,
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('resolve_payment', {
      p_store_id: storeId,
      p_payment_id: payment.id,
      ...(outcome && { p_outcome: outcome }),
      ...(saleId && { p_sale_id: saleId }),
    }),
  )
}
