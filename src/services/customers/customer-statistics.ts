/*
 * Asks the backend what customers have bought and reshapes the rows for its callers. Each exported
 * function waits for the store context to be set before it queries, and `unwrap` gets the message
 * for a failure. The figures of one customer and those of a whole list go through the same lookup
 * by customer id, so both are counted alike. The aggregate and the sync call backend functions of
 * their own.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  type Customer,
  getAllCustomersForStore,
  getDirectCustomers,
} from '@/services/customers/customers-service'

export interface CustomerPurchaseStatistics {
  transactionCount: number
  totalSpent: number
  lastPurchase: string | null
}

export interface CustomerAggregateStatistics {
  totalCustomers: number
  activeCustomers: number
  totalSales: number
  /** Per customer who bought anything, not per purchase. */
  averagePurchaseValue: number
}

/** A customer with what they have bought in place of the figures stored on the row. */
export interface CustomerWithPurchases extends Partial<Customer> {
  id: string
  name: string
  total_purchases: number
  transaction_count: number
  total_spent: number
  last_purchase: string | null
}

/** What each customer has bought: in-store sales, and paid online orders that weren't cancelled. */
async function purchasesByCustomer(failure: string, storeId?: string, customerId?: string) {
  // An empty `storeId` is sent as null, just like a missing one, whereas only a missing
  // `customerId` becomes null.
  const purchases = unwrap(
    await backendClient.rpc('customer_purchases', {
      p_store_id: storeId || null,
      p_customer_id: customerId ?? null,
    }),
    failure,
  )
  // Keyed by customer id, so callers must allow for an id that has no entry; they fall back to 0
  // purchases, 0 spent and a null date.
  return new Map(purchases.map((statistics) => [statistics.customer_id, statistics]))
}

export async function getCustomerPurchaseStatistics(
  customerId: string,
  storeId: string,
): Promise<CustomerPurchaseStatistics> {
  await setStoreContext(storeId)
  const purchases = await purchasesByCustomer(
    'Error getting customer purchase statistics:',
    storeId,
    customerId,
  )
  const statistics = purchases.get(customerId)
  return {
    transactionCount: statistics?.purchases ?? 0,
    totalSpent: statistics?.spent ?? 0,
    lastPurchase: statistics?.last_purchase ?? null,
  }
}

export interface SyncedCustomer extends CustomerPurchaseStatistics {
  customerId: string
}

/** Writes each own customer's number of purchases and last purchase to their row, for the merchant who asks for it. */
export async function syncCustomerStatistics(storeId: string): Promise<SyncedCustomer[]> {
  await setStoreContext(storeId)
  const syncedCustomers = unwrap(
    await backendClient.rpc('sync_customer_statistics', { p_store_id: storeId }),
    'Error syncing customer statistics:',
  )
  return syncedCustomers.map((customer) => ({
    customerId: customer.customer_id,
    transactionCount: customer.purchases,
    totalSpent: customer.spent,
    lastPurchase: customer.last_purchase,
  }))
}

export async function getCustomersWithPurchaseData(storeId?: string): Promise<CustomerWithPurchases[]> {
  await setStoreContext(storeId)
  // Both queries rely on the context set above, so they may run side by side but not before it. If
  // either one rejects, there is no partial list.
  const [customers, purchases] = await Promise.all([
    storeId ? getAllCustomersForStore(storeId) : getDirectCustomers(),
    purchasesByCustomer('Error getting customers with purchase data:', storeId),
  ])
  // The customer is spread first so that the counted figures replace the stored ones of the same
  // name. A row that says 9 purchases comes out as 0 when the lookup has no entry for it.
  return customers.map((customer) => {
    const statistics = purchases.get(customer.id)
    return {
      ...customer,
      total_purchases: statistics?.purchases ?? 0,
      transaction_count: statistics?.purchases ?? 0,
      total_spent: statistics?.spent ?? 0,
      last_purchase: statistics?.last_purchase ?? null,
    }
  })
}

export async function getCustomerAggregateStatistics(storeId?: string): Promise<CustomerAggregateStatistics> {
  await setStoreContext(storeId)
  const figures = unwrap(
    await backendClient.rpc('customer_figures', { p_store_id: storeId || null }),
    'Error getting customer aggregate statistics:',
  )
  // With no buyers the average is 0 instead of a division by zero. Sales of 300 from 2 buyers give
  // 150, however many purchases they made.
  return {
    totalCustomers: figures.customers,
    activeCustomers: figures.active,
    totalSales: figures.sales,
    averagePurchaseValue: figures.buyers ? figures.sales / figures.buyers : 0,
  }
}
