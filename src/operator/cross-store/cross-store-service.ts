/*
 * Fetches orders, customers and products across stores, one page at a time, plus a count of orders
 * made outside the marketplace. Each list turns its page request into procedure arguments with
 * `pageArguments` and adds the filters particular to it. The query options put the whole request
 * or filter set in their key, so a change of page, sort or filter is cached as a separate result.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap } from '@/foundation/backend/unwrap'
import { pageArguments, type StoreScopeFilters, scopeConditions } from '../filters/store-scope'

export const CROSS_STORE_PAGE_SIZE = 25
export const LOW_STOCK = 5

export interface OrderFilters extends StoreScopeFilters {
  status?: string
}

export interface CustomerFilters extends StoreScopeFilters {
  search: string
}

export interface ProductFilters {
  search: string
  storeId: string
  status: 'all' | 'active' | 'inactive' | 'out_of_stock' | 'low_stock'
}

export async function listMarketplaceOrders(request: PageRequest<OrderFilters>) {
  const { status } = request.filters
  const page = pageArguments(request)
  // Adds to the match conditions already built from the store scope, so an order has to satisfy
  // both. Without a status the key is left out and orders of every status qualify.
  if (status) page.p_match.order_status = status
  return unwrap(await backendClient.rpc('operator_list_orders', page))
}

/**
 * The search text is sent as an argument of its own, apart from the paging and scope arguments. An
 * empty search is passed on as it is.
 */
export const listPlatformCustomers = async (request: PageRequest<CustomerFilters>) =>
  unwrap(
    await backendClient.rpc('operator_list_customers', {
      ...pageArguments(request),
      p_search: request.filters.search,
    }),
  )

export async function listPlatformProducts(request: PageRequest<ProductFilters>) {
  const { search, status } = request.filters
  return unwrap(
    await backendClient.rpc('operator_list_products', {
      ...pageArguments(request),
      p_search: search,
      p_status: status,
    }),
  )
}

/** Orders through the merchants' own storefronts. A picked store counts whatever the other filters say. */
export async function getExternalOrderCount(filters: StoreScopeFilters): Promise<number> {
  // A picked store replaces the other conditions instead of joining them. With a wholesale store's
  // id and `storeType: 'retail'`, only `p_store_id` is sent and that store's orders are still
  // counted. Without a store, the type, source and agency conditions go together.
  const { store_id, store_type, source, agency_id } = scopeConditions(filters)
  const scope = store_id
    ? { p_store_id: store_id }
    : { p_store_type: store_type, p_source: source, p_agency_id: agency_id }
  return unwrap(await backendClient.rpc('operator_external_order_count', scope))
}

/**
 * Accepts the plain store scope; `status` is optional in the order filters, so such a request fits
 * the list function unchanged.
 */
export const ordersQuery = (request: PageRequest<StoreScopeFilters>) =>
  queryOptions({ queryKey: ['operator', 'orders', request], queryFn: () => listMarketplaceOrders(request) })

export const customersQuery = (request: PageRequest<CustomerFilters>) =>
  queryOptions({
    queryKey: ['operator', 'customers', request],
    queryFn: () => listPlatformCustomers(request),
  })

export const productsQuery = (request: PageRequest<ProductFilters>) =>
  queryOptions({ queryKey: ['operator', 'products', request], queryFn: () => listPlatformProducts(request) })

/**
 * The key sits under `stats`, apart from the order lists, so invalidating `['operator', 'orders']`
 * leaves this count alone.
 */
export const externalOrderCountQuery = (filters: StoreScopeFilters) =>
  queryOptions({
    queryKey: ['operator', 'stats', 'external-orders', filters],
    queryFn: () => getExternalOrderCount(filters),
  })
