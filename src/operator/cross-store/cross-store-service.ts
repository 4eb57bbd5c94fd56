import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { searchCondition } from '../filters/search-condition'
import { type StoreScopeFilters, scopeConditions } from '../filters/store-scope'

export const CROSS_STORE_PAGE_SIZE = 25
export const LOW_STOCK = 5

export interface CustomerFilters extends StoreScopeFilters {
  search: string
}

export interface ProductFilters {
  search: string
  storeId: string
  status: 'all' | 'active' | 'inactive' | 'out_of_stock' | 'low_stock'
}

const NEWEST_FIRST = ['created_at', { ascending: false }] as const

export async function listMarketplaceOrders({ filters, from, to }: PageRequest<StoreScopeFilters>) {
  const query = backendClient
    .from('operator_orders')
    .select('*', { count: 'exact' })
    .match(scopeConditions(filters))
  return unwrapPage(
    await query
      .order(...NEWEST_FIRST)
      .order('id')
      .range(from, to),
  )
}

export async function listPlatformCustomers({ filters, from, to }: PageRequest<CustomerFilters>) {
  let query = backendClient
    .from('operator_customers')
    .select('*', { count: 'exact' })
    .match(scopeConditions(filters))
  if (filters.search) query = query.or(searchCondition(['name', 'email', 'phone'], filters.search))
  return unwrapPage(
    await query
      .order(...NEWEST_FIRST)
      .order('id')
      .range(from, to),
  )
}

export async function listPlatformProducts({ filters, from, to }: PageRequest<ProductFilters>) {
  const { search, status } = filters
  let query = backendClient
    .from('operator_products')
    .select('*', { count: 'exact' })
    .match(scopeConditions(filters))
  if (search) query = query.or(searchCondition(['name', 'sku', 'brand'], search))
  if (status === 'active' || status === 'inactive') query = query.eq('is_active', status === 'active')
  if (status === 'out_of_stock') query = query.lte('stock', 0)
  if (status === 'low_stock') query = query.gt('stock', 0).lte('stock', LOW_STOCK)
  return unwrapPage(
    await query
      .order(...NEWEST_FIRST)
      .order('id')
      .range(from, to),
  )
}

/** Orders through the merchants' own storefronts. A picked store counts whatever the other filters say. */
export async function getExternalOrderCount(filters: StoreScopeFilters): Promise<number> {
  const { store_id, store_type, source, agency_id } = scopeConditions(filters)
  const scope = store_id
    ? { p_store_id: store_id }
    : { p_store_type: store_type, p_source: source, p_agency_id: agency_id }
  return unwrap(await backendClient.rpc('operator_external_order_count', scope))
}

export const ordersQuery = (request: PageRequest<StoreScopeFilters>) =>
  queryOptions({ queryKey: ['operator', 'orders', request], queryFn: () => listMarketplaceOrders(request) })

export const customersQuery = (request: PageRequest<CustomerFilters>) =>
  queryOptions({
    queryKey: ['operator', 'customers', request],
    queryFn: () => listPlatformCustomers(request),
  })

export const productsQuery = (request: PageRequest<ProductFilters>) =>
  queryOptions({ queryKey: ['operator', 'products', request], queryFn: () => listPlatformProducts(request) })

export const externalOrderCountQuery = (filters: StoreScopeFilters) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'external-orders', filters],
    queryFn: () => getExternalOrderCount(filters),
  })
