import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import { inStore } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { searchFilter } from '@/foundation/backend/search-filter'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { DAY_MS } from '@/foundation/locale/durations'
import { readOpenStore } from '@/foundation/store/open-store'
import { timeZoneOf } from '@/foundation/store/use-store-timezone'
import { getDaysRange } from '@/services/reports/report-periods'
import { isUnpaid, type OrderStatus } from './order-statuses'

export type OnlineOrderItem = Row<'online_order_items'> & {
  variant: { name: string | null; image: string | null; price: number | null } | null
  product: { image: string | null } | null
}
export type OnlineOrder = Row<'online_orders'> & {
  items: OnlineOrderItem[]
  refunds: { id: string }[]
}

export type OrderChanges = Pick<
  RowChanges<'online_orders'>,
  | 'order_status'
  | 'payment_status'
  | 'payment_method'
  | 'tracking_number'
  | 'estimated_delivery'
  | 'notes'
  | 'customer_name'
  | 'customer_email'
  | 'customer_phone'
  | 'shipping_address'
  | 'billing_address'
>

/** A status of "all" and an empty date filter nothing. Dates are days on the store's clocks, both included. */
export interface OrderFilters {
  search: string
  orderStatus: string
  paymentStatus: string
  fromDate: string
  toDate: string
}

export interface TopOrderProduct {
  product_id: string | null
  name: string
  quantity: number
  revenue: number
}

const WITH_ITEMS =
  '*, items:online_order_items(*, variant:product_variants(name, image, price), product:products!online_order_items_product_id_fkey(image)), refunds(id)'

const selectOrders = (storeId: string, count?: 'exact') =>
  backendClient
    .from('online_orders')
    .select(WITH_ITEMS, { count })
    .match(inStore(storeId))
    .order('created_at', { ascending: false })
    .order('id')

type OrdersRead = ReturnType<typeof selectOrders>

async function listOrders(storeId: string, narrow = (query: OrdersRead) => query): Promise<OnlineOrder[]> {
  await requireStoreContext(storeId)
  return unwrap(await narrow(selectOrders(storeId)).limit(DEFAULT_QUERY_CAP))
}

function generateOrderNumber(): string {
  const suffix = Math.floor(Math.random() * 36 ** 3)
    .toString(36)
    .padStart(3, '0')
  return `ORD${String(Date.now()).slice(-6)}${suffix.toUpperCase()}`
}

/**
 * The backend does what follows from a status: stamps, stock, ledger, mail and events. With `seen`, the order as the
 * user saw it, a change is refused if somebody else has moved the order since.
 */
async function update(
  orderId: string,
  changes: OrderChanges,
  storeId: string,
  seenStatus?: Pick<OnlineOrder, 'order_status' | 'payment_status'>,
): Promise<Row<'online_orders'> | null> {
  await requireStoreContext(storeId)
  const rows = unwrap(
    await backendClient.rpc('update_online_order', {
      p_store_id: storeId,
      p_order_id: orderId,
      p_changes: changes,
      p_seen: seenStatus && {
        order_status: seenStatus.order_status,
        payment_status: seenStatus.payment_status,
      },
    }),
  )
  return rows[0] ?? null
}

/**
 * Gives part of an order's money back. `refundId` is made when the form opens, so that a retry refunds once.
 * `seenRefunded` is what the form showed as refunded: it is refused if somebody else has refunded more since.
 */
async function refundInPart(
  storeId: string,
  orderId: string,
  refundId: string,
  amount: number,
  seenRefunded?: number,
) {
  await requireStoreContext(storeId)
  unwrap(
    await backendClient.rpc('refund_order_in_part', {
      p_store_id: storeId,
      p_order_id: orderId,
      p_refund_id: refundId,
      p_amount: amount,
      p_refunded: seenRefunded,
    }),
  )
}

export const OnlineOrdersService = {
  generateOrderNumber,
  update,
  refundInPart,
  getAll: (storeId: string) => listOrders(storeId),
  getById: async (orderId: string, storeId: string) =>
    (await listOrders(storeId, (query) => query.eq('id', orderId)))[0] ?? null,
  getByStatus: (status: OrderStatus, storeId: string) =>
    listOrders(storeId, (query) => query.eq('order_status', status)),
  getByCustomer: (customerId: string, storeId: string) =>
    listOrders(storeId, (query) => query.eq('customer_id', customerId)),
  getOrdersByDateRange: (start: string, end: string, storeId: string) =>
    listOrders(storeId, (query) => query.gte('created_at', start).lte('created_at', end)),
  updateStatus: (orderId: string, status: OrderStatus, storeId: string) =>
    update(orderId, { order_status: status }, storeId),

  /** An order starts pending and unpaid: add its lines, then move it with `update`. */
  async create(
    fields: Omit<NewRow<'online_orders'>, 'store_id' | 'order_number' | 'order_status' | 'payment_status'>,
    storeId: string,
  ) {
    await requireStoreContext(storeId)
    const order = { ...fields, store_id: storeId, order_number: generateOrderNumber() }
    return unwrap(await backendClient.from('online_orders').insert(order).select().single())
  },

  /** Fails for an order that has moved money or goods. */
  async delete(orderId: string, storeId: string): Promise<void> {
    await requireStoreContext(storeId)
    unwrap(
      await backendClient
        .from('online_orders')
        .delete()
        .match({ id: orderId, ...inStore(storeId) })
        .select('id')
        .single(),
    )
  },

  async getOrderAnalytics(start: string, end: string, storeId: string) {
    await requireStoreContext(storeId)
    return unwrap(
      await backendClient.rpc('get_online_order_analytics', {
        p_store_id: storeId,
        p_start: start,
        p_end: end,
      }),
    )
  },

  getTopProductsFromOrders(orders: { items?: Row<'online_order_items'>[] }[]): TopOrderProduct[] {
    const products = new Map<string | null, TopOrderProduct>()
    for (const { product_id, product_name, quantity, unit_price } of orders.flatMap(
      ({ items = [] }) => items,
    )) {
      const product = products.get(product_id) ?? { product_id, name: product_name, quantity: 0, revenue: 0 }
      product.quantity += quantity
      product.revenue += quantity * unit_price
      products.set(product_id, product)
    }
    return [...products.values()].sort((a, b) => b.quantity - a.quantity).slice(0, 10)
  },
}

/** Orders for a chosen day name it, as in "Feb 14, 2027, 10:00 AM". */
const SEARCHED = ['order_number', 'customer_name', 'customer_email', 'estimated_delivery']

async function getOrdersPage(storeId: string, { filters, from, to }: PageRequest<OrderFilters>) {
  await requireStoreContext(storeId)
  const query = selectOrders(storeId, 'exact')
  const statuses = { order_status: filters.orderStatus, payment_status: filters.paymentStatus }
  for (const [column, status] of Object.entries(statuses)) {
    if (status === 'pending') query.or(`${column}.eq.pending,${column}.is.null`)
    else if (status !== 'all') query.filter(column, 'eq', status)
  }
  const timeZone = timeZoneOf(readOpenStore())
  const boundsOf = (day: string) => getDaysRange(day, day, timeZone)
  if (filters.fromDate) query.gte('created_at', boundsOf(filters.fromDate).start)
  if (filters.toDate) query.lte('created_at', boundsOf(filters.toDate).end)
  if (filters.search.trim()) query.or(searchFilter(SEARCHED, filters.search))
  return unwrapPage<OnlineOrder>(await query.range(from, to))
}

/** A kitchen leaves the list open, and cooks what it shows. */
const LIST_AGAIN_MS = 60_000

/** Read anew whenever somebody turns to it, so that two people who pack don't begin with the same order. */
export const ordersPageQuery = (storeId: string, request: PageRequest<OrderFilters>) =>
  queryOptions({
    queryKey: [storeId, 'online-orders', 'page', request],
    staleTime: 0,
    refetchOnWindowFocus: true,
    refetchInterval: LIST_AGAIN_MS,
    queryFn: () => getOrdersPage(storeId, request),
  })

export const orderQuery = (storeId: string, orderId: string) =>
  queryOptions({
    queryKey: [storeId, 'online-orders', 'one', orderId],
    staleTime: 0,
    queryFn: () => OnlineOrdersService.getById(orderId, storeId),
  })

/**
 * The customer's other orders of some of the same goods, where these or the other aren't paid: whoever left an order unpaid
 * may have ordered anew while the store was preparing it. What has waited for its money for weeks was received.
 */
export const sameGoodsQuery = (order: OnlineOrder) =>
  queryOptions({
    // The answer depends on these, and the order may be moved while it is shown.
    queryKey: [
      order.store_id,
      'online-orders',
      'same-goods',
      order.id,
      order.order_status,
      order.payment_status,
    ],
    enabled:
      order.customer_id !== null && !['shipped', 'delivered', 'cancelled'].includes(order.order_status ?? ''),
    staleTime: 0,
    queryFn: async () => {
      const variants = new Set(order.items.flatMap(({ variant_id }) => variant_id ?? []))
      const others = await listOrders(order.store_id, (query) =>
        query
          .filter('customer_id', 'eq', order.customer_id)
          .in('order_status', ['confirmed', 'processing', 'shipped'])
          .gte('created_at', new Date(Date.parse(order.created_at) - 7 * DAY_MS).toISOString())
          .neq('id', order.id),
      )
      return others
        .filter((other) => isUnpaid(order) || isUnpaid(other))
        .filter(({ items }) => items.some(({ variant_id }) => variant_id && variants.has(variant_id)))
        .map(({ order_number }) => order_number)
    },
  })

/** The figures follow the filters, but not the search, and are read again with the list. */
export function orderStatsQuery(
  storeId: string,
  { orderStatus, paymentStatus, fromDate, toDate }: OrderFilters,
) {
  const parameters = {
    p_store_id: storeId,
    p_order_status: orderStatus === 'all' ? undefined : orderStatus,
    p_payment_status: paymentStatus === 'all' ? undefined : paymentStatus,
    p_from: fromDate || undefined,
    p_to: toDate || undefined,
  }
  return queryOptions({
    queryKey: [storeId, 'online-orders', 'stats', parameters],
    refetchInterval: LIST_AGAIN_MS,
    staleTime: 0,
    refetchOnWindowFocus: true,
    queryFn: async () => unwrap(await backendClient.rpc('get_online_order_stats', parameters).single()),
  })
}

export const promotionNamesQuery = (storeId: string, ids: string[]) =>
  queryOptions({
    queryKey: [storeId, 'promotions', 'names', ids],
    enabled: ids.length > 0,
    queryFn: async () => {
      await requireStoreContext(storeId)
      const rows = unwrap(
        await backendClient.from('promotions').select('id, name').match(inStore(storeId)).in('id', ids),
      )
      return rows.flatMap(({ name }) => name || []).join(', ')
    },
  })

const LOOK_AGAIN_MS = 5000

/**
 * The units with codes of their own that an order has taken out of the stock, and that go to its customer. A till may have
 * given it others since the order was read.
 */
export const orderUnitsQuery = ({
  id,
  store_id: storeId,
  stock_unit_ids: earlierIds,
}: Pick<OnlineOrder, 'id' | 'store_id' | 'stock_unit_ids'>) =>
  queryOptions({
    queryKey: [storeId, 'online-orders', 'units', id],
    enabled: earlierIds.length > 0,
    staleTime: 0,
    refetchOnWindowFocus: true,
    refetchInterval: LOOK_AGAIN_MS,
    queryFn: async () => {
      await requireStoreContext(storeId)
      const { stock_unit_ids: ids } = unwrap(
        await backendClient
          .from('online_orders')
          .select('stock_unit_ids')
          .match({ ...inStore(storeId), id })
          .single(),
      )
      return unwrap(
        await backendClient
          .from('barcode_inventory')
          .select('variant_id, barcode')
          .eq('store_id', storeId)
          .in('id', ids)
          .order('barcode'),
      )
    },
  })

/** The orders of which money still has to go back, by id. */
export const ordersToRefundQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'online-orders', 'to-refund'],
    staleTime: 0,
    refetchOnWindowFocus: true,
    queryFn: async () => {
      await requireStoreContext(storeId)
      return unwrap(await backendClient.rpc('get_orders_to_refund', { p_store_id: storeId }))
    },
  })

/** What came back of an order, or was taken off it before it was packed, and what its customer gets for that. */
export const orderReturnsQuery = ({ id, store_id: storeId }: Pick<OnlineOrder, 'id' | 'store_id'>) =>
  queryOptions({
    queryKey: [storeId, 'online-orders', 'returns', id],
    staleTime: 0,
    queryFn: async () => {
      await requireStoreContext(storeId)
      return unwrap(await backendClient.rpc('get_order_returns', { p_store_id: storeId, p_order_id: id }))
    },
  })
