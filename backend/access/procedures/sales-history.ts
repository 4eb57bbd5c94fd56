/*
 * Opens the sales history to the `till`, its sums and sellers included.
 */
import type { Procedures } from '../audiences.ts'

export default {
  count_sales: 'till',
  find_sales: 'till',
  list_sellers: 'till',
  sales_by_user: 'till',
  sum_sales_offers: 'till',
  sum_sold_items: 'till',
} satisfies Procedures
