/*
 * Reads and writes the ways to pay that a store prints on its invoices. The functions set the
 * store context and also name the store in the filter, the row or the procedure call. Updates and
 * deletions match id and store together, so an id from another store hits no row.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type InvoicePaymentMethod = Row<'invoice_payment_settings'>

const methods = () => backendClient.from('invoice_payment_settings')

/** Active and inactive ones, in the order in which invoices print them. */
export async function getPaymentMethods(storeId: string): Promise<InvoicePaymentMethod[]> {
  await setStoreContext(storeId)
  // The id settles ties between equal display_order values, so that the order is the same at each
  // read.
  return unwrap(
    await methods()
      .select('*')
      .eq('store_id', storeId)
      .order('display_order')
      .order('id')
      .limit(DEFAULT_QUERY_CAP),
  )
}

/**
 * With a staleTime of 0 the cached list is stale at once, and opening a page again fetches it
 * anew.
 */
export const paymentMethodsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'invoice-payment-methods'],
    staleTime: 0,
    queryFn: () => getPaymentMethods(storeId),
  })

/** Adds the method, or replaces the one with its id. */
export async function savePaymentMethod(
  storeId: string,
  row: Omit<NewRow<'invoice_payment_settings'>, 'store_id'>,
): Promise<void> {
  await setStoreContext(storeId)
  // The store id follows the spread, so it wins over one that the row might carry.
  unwrap(await methods().upsert({ ...row, store_id: storeId }))
}

export async function updatePaymentMethod(
  storeId: string,
  id: string,
  changes: RowChanges<'invoice_payment_settings'>,
): Promise<void> {
  await setStoreContext(storeId)
  // Selecting a single row turns an update that matches nothing into an error.
  unwrap(await methods().update(changes).match({ id, store_id: storeId }).select('id').single())
}

export async function deletePaymentMethod(storeId: string, id: string): Promise<void> {
  await setStoreContext(storeId)
  unwrap(await methods().delete().match({ id, store_id: storeId }))
}

export async function orderPaymentMethods(storeId: string, ids: string[]): Promise<void> {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('order_invoice_payment_methods', { p_store_id: storeId, p_ids: ids }))
}
