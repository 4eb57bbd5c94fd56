/*
 * Reads the operator fulfillment queue and its counts per status, and moves single orders on, all
 * through backend procedures. The query keys share the prefix `operator`, `fulfillment`, so
 * invalidating that prefix refreshes every queue tab and the counts at once.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

export type FulfillmentAction = 'accept' | 'ship' | 'deliver' | 'cancel'
/**
 * Derived from the procedure's result, so a changed column shows up as a type error where rows are
 * used.
 */
export type FulfillmentQueueRow = Awaited<ReturnType<typeof listFulfillmentQueue>>[number]

/**
 * True until the order ships, is delivered or is cancelled. A refunded order with status `shipped`
 * is therefore not called off.
 */
const isHere = ({ order_status }: FulfillmentQueueRow) =>
  ['pending', 'confirmed', 'processing'].includes(order_status)

/** Its goods are still here, and the buyer has all the money back: it can only be cancelled. */
export const isCalledOff = (order: FulfillmentQueueRow) => order.is_refunded && isHere(order)

/** Some of its goods may have been paid back, which only the merchant knows. */
export const isPartlyCalledOff = (order: FulfillmentQueueRow) => order.is_partly_refunded && isHere(order)

export interface Shipment {
  trackingNumber?: string
  carrier?: string
}

/**
 * The row cap applies to each status separately, so a long queue is cut off at
 * `DEFAULT_QUERY_CAP`.
 */
export const listFulfillmentQueue = async (status: string) =>
  unwrap(
    await backendClient
      .rpc('marketplace_operator_fulfillment_queue', { p_status: status })
      .limit(DEFAULT_QUERY_CAP),
  )

export const fulfillmentQueueQuery = (status: string) =>
  queryOptions({ queryKey: ['operator', 'fulfillment', status], queryFn: () => listFulfillmentQueue(status) })

/**
 * Turns rows into a lookup: `pending` with 3 orders and `shipped` with 1 become `{ pending: 3,
 * shipped: 1 }`. A status without a row reads as `undefined`.
 */
export const countWaitingOrders = async () =>
  Object.fromEntries(
    unwrap(await backendClient.rpc('marketplace_operator_fulfillment_counts')).map((row) => [
      row.order_status,
      row.orders,
    ]),
  )

export const waitingOrdersQuery = queryOptions({
  queryKey: ['operator', 'fulfillment', 'counts'],
  queryFn: countWaitingOrders,
})

/** Returns the order's new status. */
export async function operatorFulfillTransition(
  orderId: string,
  action: FulfillmentAction,
  { trackingNumber, carrier }: Shipment = {},
) {
  // `||` rather than `??` also turns an empty string into null, so a prompt left blank is sent as
  // no value.
  return unwrap(
    await backendClient.rpc('marketplace_operator_fulfill_transition', {
      p_order_id: orderId,
      p_action: action,
      p_tracking_number: trackingNumber || null,
      p_carrier: carrier || null,
    }),
  )
}
