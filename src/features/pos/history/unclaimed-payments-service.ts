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

const DAY_MS = 86_400_000

/** The cash sales that a payment may have been for: as large at most, and rung up around the time that it came. */
export const salesToTieQuery = (storeId: string | null, payment: ListedPayment) =>
  queryOptions({
    queryKey: [storeId, 'unclaimed-payments', 'sales', payment.id],
    queryFn: storeId
      ? async () => {
          await setStoreContext(storeId)
          const came = Date.parse(payment.received_at)
          return unwrap(
            await backendClient
              .from('sales')
              .select('id, created_at, total, processed_by_name')
              .match({ store_id: storeId, payment_method: 'cash' })
              .gt('total', 0)
              .lte('total', payment.amount)
              .gte('created_at', new Date(came - DAY_MS).toISOString())
              .lte('created_at', new Date(came + DAY_MS).toISOString())
              .order('total', { ascending: false })
              .order('created_at', { ascending: false })
              .limit(50),
          )
        }
      : skipToken,
  })

interface Resolution {
  payment: ListedPayment
  /** Null lists the payment as unclaimed again. */
  outcome: 'returned' | 'tied' | null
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
