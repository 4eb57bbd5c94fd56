/*
 * Lets the `till` carry a return through, from finding the sale to the exchange or store credit.
 * Changing the returns window and reading an order's returns are left to `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  approve_return: 'till',
  approve_return_items: 'till',
  create_return: 'till',
  find_sales_to_return: 'till',
  get_order_returns: 'owner',
  get_return_stats: 'till',
  get_store_credit_summary: 'till',
  list_returnable_sale_items: 'till',
  offer_store_credit: 'till',
  preview_kept_gifts: 'till',
  preview_return: 'till',
  process_exchange: 'till',
  process_return: 'till',
  put_store_credit_on_gift_card: 'till',
  reject_return_item: 'till',
  set_return_item_condition: 'till',
  set_returns_window_days: 'owner',
} satisfies Procedures
