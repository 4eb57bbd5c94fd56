import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction, inStore } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { literally } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'

export type Customer = Row<'customers'>
/** A shopper's affiliation with a store; only the backend writes it. */
export type CustomerStoreLink = Row<'customer_stores'>

/** The store's own customers by name; of every store that the person may see when none is given. */
export async function getDirectCustomers(storeId?: string): Promise<Customer[]> {
  await setStoreContext(storeId)
  const customers = filterProduction(backendClient.from('customers').select('*')).is('deleted_at', null)
  return unwrap(
    await (storeId ? customers.eq('store_id', storeId) : customers).order('name').limit(DEFAULT_QUERY_CAP),
    'Error fetching customers:',
  )
}

/** Another of the store's customers with this email address, if there is one. */
export async function findCustomerWithEmail(storeId: string, { id, email }: { id: string; email: string }) {
  await setStoreContext(storeId)
  const customers = filterProduction(backendClient.from('customers').select('name').eq('store_id', storeId))
  const otherCustomers = customers.is('deleted_at', null).neq('id', id).ilike('email', literally(email))
  return unwrap(await otherCustomers.order('created_at').limit(1).maybeSingle(), 'Error fetching customers:')
}

/** Whether the customer has ordered online with this email address, by which the backend knows them again. */
export async function hasOrderedOnline(storeId: string, { id, email }: { id: string; email: string }) {
  await setStoreContext(storeId)
  const orders = backendClient
    .from('online_orders')
    .select('id')
    .eq('customer_id', id)
    .match(inStore(storeId))
  return unwrap(await orders.ilike('customer_email', literally(email)).limit(1)).length > 0
}

/** Pass the same `id` when retrying, and the customer is created once. */
export async function createCustomer(row: NewRow<'customers'>): Promise<Customer> {
  await setStoreContext(row.store_id)
  return unwrap(
    await backendClient.from('customers').upsert(row).select('*').single(),
    'Error creating customer:',
  )
}

export async function getCustomer(customerId: string, storeId: string): Promise<Customer> {
  await setStoreContext(storeId)
  const customer = backendClient.from('customers').select('*').eq('id', customerId).eq('store_id', storeId)
  return unwrap(await customer.is('deleted_at', null).single(), 'Error fetching customer:')
}

export async function updateCustomer(
  customerId: string,
  patch: RowChanges<'customers'>,
  storeId: string,
): Promise<Customer> {
  await setStoreContext(storeId)
  return unwrap(
    await filterProduction(
      backendClient.from('customers').update(patch).eq('id', customerId).eq('store_id', storeId),
    )
      .select('*')
      .single(),
    `Error updating customer with ID ${customerId}:`,
  )
}

export async function deleteCustomer(customerId: string, storeId: string): Promise<true> {
  const { ok } = await softDeleteRow('customers', customerId, storeId)
  if (!ok) throw new Error('This customer could not be deleted — they may already have been removed.')
  return true
}

export async function restoreCustomer(customerId: string, storeId: string): Promise<true> {
  const { ok } = await restoreRow('customers', customerId, storeId)
  if (!ok) {
    throw new Error(
      'This customer could not be restored — they may already be back, or the 90-day window has passed.',
    )
  }
  return true
}

/** How a shopper belongs to a store that need not be the one that keeps the customer. */
interface Affiliation {
  affiliation_date: string | null
  store_affiliation_purchases: number | null
  store_affiliation_spent: number | null
  last_purchase_date: string | null
  is_preferred_store: boolean | null
  affiliation_status: string
}

type SharedFields = Pick<
  Customer,
  'id' | 'name' | 'email' | 'phone' | 'address' | 'status' | 'created_at' | 'updated_at'
>

export type AffiliatedCustomer = SharedFields & Affiliation

/** Someone whom the store sells to: a customer of its own, or a shopper affiliated with it. */
export interface StoreCustomer
  extends SharedFields,
    Partial<Omit<Customer, keyof SharedFields>>,
    Partial<Affiliation> {
  is_direct_customer: boolean
  is_affiliated_customer: boolean
}

/** The shoppers affiliated with the store, those who bought last first. A failure gives none. */
export async function getCustomersByStoreAffiliation(storeId: string): Promise<AffiliatedCustomer[]> {
  try {
    await setStoreContext(storeId)
    const { data: links, error } = await backendClient
      .from('customer_stores')
      .select(
        'affiliation_date, total_purchases, total_spent, last_purchase_date, preferred_store, status, customers!inner(id, name, email, phone, address, created_at, updated_at, status)',
      )
      .eq('store_id', storeId)
      .eq('status', 'active')
      .is('customers.deleted_at', null)
      .order('last_purchase_date', { ascending: false })
      .limit(DEFAULT_QUERY_CAP)
    if (error) {
      console.error('Error fetching affiliated customers:', error)
      return []
    }
    return links.map(({ customers: customer, ...link }) => ({
      ...customer,
      affiliation_date: link.affiliation_date,
      store_affiliation_purchases: link.total_purchases,
      store_affiliation_spent: link.total_spent,
      last_purchase_date: link.last_purchase_date,
      is_preferred_store: link.preferred_store,
      affiliation_status: link.status,
    }))
  } catch (error) {
    console.error('Error in getCustomersByStoreAffiliation:', error)
    return []
  }
}

/** The store's own customers by name, then the shoppers who are only affiliated with it. */
export async function getAllCustomersForStore(storeId: string): Promise<StoreCustomer[]> {
  const [direct, affiliatedCustomers] = await Promise.all([
    getDirectCustomers(storeId),
    getCustomersByStoreAffiliation(storeId),
  ]).catch((error: unknown) => {
    console.error('Error fetching all customers for store:', error)
    throw error
  })
  const affiliatedIds = new Set(affiliatedCustomers.map(({ id }) => id))
  const directIds = new Set(direct.map(({ id }) => id))
  return [
    ...direct.map((customer) => ({
      ...customer,
      is_direct_customer: true,
      is_affiliated_customer: affiliatedIds.has(customer.id),
    })),
    ...affiliatedCustomers
      .filter(({ id }) => !directIds.has(id))
      .map((customer) => ({ ...customer, is_direct_customer: false, is_affiliated_customer: true })),
  ]
}
