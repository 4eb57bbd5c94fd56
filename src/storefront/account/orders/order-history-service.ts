/*
 * Reads a shopper's orders and sends what they have to say about one, a review or a return
 * request. Signed-in reads are keyed under 'shopper' and an order opened by a mailed link under
 * 'linked-order', and changes elsewhere invalidate by those first words, so new queries should
 * keep to them. Both kinds of order pass through toShopOrderView, so the views get one shape
 * whichever way it came.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { marketplaceOrderService, type ShopperOrder } from '../../orders/marketplace-order-service'
import { getCurrentOffers } from '../guest-list'
import type { MarketplaceCustomer } from '../shopper-profile-service'
import { type ShopOrderView, toShopOrderView } from './shop-order-view'

/**
 * Limits both the pictures that are looked up and the tiles that are drawn, so that no tile is
 * shown whose picture was never asked for.
 */
export const TILES_PER_ORDER = 4

/**
 * Takes up to 50 orders. A profile that counts zero orders although some were found has its
 * statistics recalculated; this is not awaited and its failure is only logged, so it neither
 * delays nor breaks the list.
 */
async function getOrderHistory({ id, total_orders }: MarketplaceCustomer): Promise<ShopOrderView[]> {
  const orders = await marketplaceOrderService.getCustomerOrders(id, { limit: 50 })
  if (total_orders === 0 && orders.length > 0)
    marketplaceOrderService.recalculateCustomerStats(id).catch(console.error)
  return orders.map(toShopOrderView)
}

export const orderHistoryQuery = (profile: MarketplaceCustomer) =>
  queryOptions({
    queryKey: ['shopper', profile.id, 'order-history'],
    queryFn: () => getOrderHistory(profile),
    staleTime: 0,
  })

/** The order that a mailed link leads to. */
export const linkedOrderQuery = (token: string) =>
  queryOptions({
    queryKey: ['linked-order', token],
    queryFn: async () =>
      toShopOrderView(
        await invokeEdgeFunction<ShopperOrder>('storefront-order', { token }, { skipLog: true }),
      ),
    staleTime: 0,
  })

/** The catalogue's pictures for the orders' tiles, by order item id. */
export function orderPicturesQuery(orders: ShopOrderView[]) {
  // Items without a productId are left out, since there is nothing to look them up by. The result
  // is also part of the query key, so other orders make another query.
  const items = orders
    .flatMap((order) => order.items.slice(0, TILES_PER_ORDER))
    .flatMap(({ id, productId, variantId }) =>
      productId ? { id, productId, variantId: variantId ?? undefined } : [],
    )
  return queryOptions({
    queryKey: ['shopper', 'order-pictures', items],
    // Offers are matched to items by position, so both lists must keep the same order. A failed
    // lookup gives an empty list: every id then maps to undefined, and the tiles do without
    // pictures instead of the query failing.
    queryFn: async () => {
      const offers = await getCurrentOffers(items)
      return Object.fromEntries(items.map(({ id }, index) => [id, offers[index]?.variant_image]))
    },
  })
}

export async function submitOrderReview(
  orderId: string,
  review: { rating: number; body: string },
): Promise<void> {
  unwrap(
    await backendClient.rpc('submit_order_review', {
      p_order_id: orderId,
      p_rating: review.rating,
      p_body: review.body,
    }),
  )
}

export interface ReturnRequest {
  items: { id: string; quantity: number }[]
  reason_code: string
  reason_description: string
  wants_exchange: boolean
  /** Sent again with it, a request adds no second return. */
  key: string
}

/** With the token of its mailed link, for an order whose shopper has no account. */
export async function requestReturn(orderId: string, token: string | undefined, request: ReturnRequest) {
  // A token sends the request through the edge function, which gets no order id beside it. Without
  // one the database function is called with the order's id. A failure of the edge function call
  // rejects, as does one that unwrap throws, so the caller can keep its form open.
  if (token) await invokeEdgeFunction('storefront-order', { token, returning: request }, { skipLog: true })
  else
    unwrap(
      await backendClient.rpc('request_order_return', { p_order_id: orderId, p_request: { ...request } }),
    )
}
