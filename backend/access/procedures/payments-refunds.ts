/*
 * Lets the `till` mark a refund as sent; deciding one needs `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_orders_to_refund: 'owner',
  mark_refund_sent: 'till',
  refund_order_in_part: 'owner',
} satisfies Procedures
