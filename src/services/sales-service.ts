/*
 * Reads a store's sales, newest first, and the lines of one sale, oldest first, each list cut at
 * DEFAULT_QUERY_CAP rows. Both reads hand the awaited response to answerOf with a message for the
 * failure; the payment method is resolved without a request.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend-client'
import type { Row } from '@/foundation/records'
import { answerOf } from '@/services/answers'

export type Sale = Row<'sales'>
export type SaleItem = Row<'sale_items'>

export async function getStoreSales(storeId: string): Promise<Sale[]> {
  await setStoreContext(storeId)
  return answerOf(
    await backendClient
      .from('sales')
      .select('*')
      .eq('store_id', storeId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching sales:',
  )
}

export async function getSaleItems(saleId: string): Promise<SaleItem[]> {
  return answerOf(
    await backendClient
      .from('sale_items')
      .select('*')
      .eq('sale_id', saleId)
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
    `Error fetching sale items for sale ${saleId}:`,
  )
}

/** What Paystack settled is a Paystack payment, whichever method the cashier chose. */
export function resolveSalePaymentMethod(
  method: string,
  paymentDetails?: { provider?: string | null } | null,
): string {
  // Missing details or another provider leave the method as it is; 'card' with the provider
  // 'paystack' becomes 'paystack'.
  return paymentDetails?.provider === 'paystack' ? 'paystack' : method
}
