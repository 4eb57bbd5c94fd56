/*
 * Gives the `till` totals and sales, and `anyone` a public sale.
 */
import type { Procedures } from '../audiences.ts'

export default {
  compute_checkout_totals: 'till',
  compute_promotion_discount: 'till',
  create_pos_sale: 'till',
  get_public_sale: 'anyone',
} satisfies Procedures
