import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { recallAdClick } from './ad-click'
import type {
  CheckoutQuote,
  ConfirmedCheckout,
  MultiStoreOrderRequest,
  MultiStoreOrderResult,
  QuoteRequest,
} from './checkout-types'

interface OrderFilters {
  status?: string
  payment_status?: string
  startDate?: string
  endDate?: string
  storeId?: string
  limit?: number
  offset?: number
}

/** An order as its shopper sees it, with its items and its store's name, code and logo. */
export type ShopperOrder = Awaited<ReturnType<typeof readOrders>>[number]

async function readOrders(
  filters: OrderFilters & { email?: string; orderNumber?: string },
  customerId?: string,
) {
  const parameters = { p_customer_id: customerId, p_filters: { ...filters } }
  return unwrap(await backendClient.rpc('get_shopper_orders', parameters))
}

const checkout = <Answer>(action: string, body: object) =>
  invokeEdgeFunction<Answer>('storefront-checkout', { action, ...body }, { skipLog: true })

/** The signed-in shopper reads their own orders only; a visitor reads none. */
export const marketplaceOrderService = {
  /** With the idempotency key, what an unpaid attempt holds counts as in stock. */
  quoteCheckout: (request: QuoteRequest, key?: string) => checkout<CheckoutQuote>('quote', { request, key }),

  /**
   * Places one order for each store, or none. `key` is the idempotency key; `isTold` says that the shopper has heard of an
   * earlier payment for these goods.
   */
  createMultiStoreOrder: (key: string, request: MultiStoreOrderRequest, isTold = false) =>
    checkout<MultiStoreOrderResult>('place', {
      key,
      is_told: isTold,
      request: { ...request, gclid: recallAdClick() },
    }),

  /** Has the backend ask the processor. All orders of the payment are confirmed, or none. */
  confirmMarketplacePayment: (key: string, reference: string) =>
    checkout<ConfirmedCheckout>('confirm', { key, reference }),

  getCustomerOrders: (customerId: string, filters: OrderFilters = {}) => readOrders(filters, customerId),

  /** Finds nothing unless the address is the shopper's own, and verified. */
  getOrdersByEmail: (email: string, filters: Pick<OrderFilters, 'status' | 'startDate' | 'endDate'> = {}) =>
    readOrders({ ...filters, email, limit: 10_000 }),

  getOrderByNumber: async (orderNumber: string) => (await readOrders({ orderNumber }))[0] ?? null,

  async getCustomerOrderStats(customerId: string) {
    return unwrap(await backendClient.rpc('get_shopper_order_stats', { p_customer_id: customerId }))
  },

  async recalculateCustomerStats(customerId: string): Promise<void> {
    unwrap(await backendClient.rpc('recalculate_shopper_stats', { p_customer_id: customerId }))
  },

  async getStoreOrderStats(storeId: string, startDate?: string, endDate?: string) {
    await setStoreContext(storeId)
    const parameters = { p_store_id: storeId, p_start_date: startDate, p_end_date: endDate }
    return unwrap(await backendClient.rpc('get_store_order_stats', parameters))
  },
}
