import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { OrderLine } from './orders-service'
import { wholesaleQuery } from './wholesale-scope'

export type B2BSupplierAccount = Awaited<ReturnType<typeof listMyWholesaleSuppliers>>[number]
export type B2BPlacedPurchaseOrder = Awaited<ReturnType<typeof listMyWholesalePurchaseOrders>>[number]
export type B2BPayable = Awaited<ReturnType<typeof listMyWholesalePayables>>[number]

export interface Procurement {
  suppliers: B2BSupplierAccount[]
  orders: B2BPlacedPurchaseOrder[]
  payables: B2BPayable[]
}

export async function listMyWholesaleSuppliers(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_my_suppliers', { p_buyer_store_id: storeId }))
}

export async function listMyWholesalePurchaseOrders(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_my_purchase_orders', { p_buyer_store_id: storeId }))
}

export async function listMyWholesalePayables(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_my_payables', { p_buyer_store_id: storeId }))
}

interface DirectOrder {
  accountId: string
  items: OrderLine[]
  /** An order is placed once under its key. */
  key: string
}

/** Names the account too where the supplier has several for this store. */
export const supplierLabel = ({ supplier_name, account_name }: B2BSupplierAccount) =>
  account_name ? `${supplier_name} (${account_name})` : supplier_name

/** What the order would cost, at the prices that were agreed with the supplier. */
export async function priceWholesaleDirectOrder(storeId: string, { accountId, items, key }: DirectOrder) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_price_direct_order', {
      p_buyer_account_id: accountId,
      p_items: items,
      p_idempotency_key: key,
    }),
  )
}

/** Refused if the order no longer costs the `agreedTotal`. */
export async function createWholesaleDirectOrder(
  storeId: string,
  input: DirectOrder & { note?: string; agreedTotal?: number },
) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_create_direct_order', {
      p_buyer_account_id: input.accountId,
      p_items: input.items,
      p_idempotency_key: input.key,
      p_note: input.note,
      p_agreed_total: input.agreedTotal,
    }),
  )
}

/** Tells the supplier of a payment; the invoice stays open until the supplier records it. */
export async function markWholesaleDirectOrderPaid(storeId: string, onlineOrderId: string) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_mark_direct_order_paid', { p_online_order_id: onlineOrderId }))
}

export const procurementQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['procurement'], async (): Promise<Procurement> => {
    // First, because it links the accounts that the other two read through.
    const suppliers = await listMyWholesaleSuppliers(storeId)
    const [orders, payables] = await Promise.all([
      listMyWholesalePurchaseOrders(storeId),
      listMyWholesalePayables(storeId),
    ])
    return { suppliers, orders, payables }
  })
