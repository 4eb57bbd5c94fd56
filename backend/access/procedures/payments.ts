/*
 * Lets the `till` find and pick payments, while tying and resolving them need `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  find_payments: 'till',
  find_sales_to_tie: 'owner',
  get_till_payments: 'till',
  pick_payment: 'till',
  resolve_payment: 'owner',
  stop_payment_wait: 'till',
} satisfies Procedures
