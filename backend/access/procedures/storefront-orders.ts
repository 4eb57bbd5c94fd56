/*
 * Separates a `customer`'s own order figures from the store's, which need `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_shopper_order_stats: 'customer',
  get_shopper_orders: 'customer',
  get_store_order_stats: 'owner',
  keep_checkout_hold: 'signedIn',
  recalculate_shopper_stats: 'customer',
} satisfies Procedures
