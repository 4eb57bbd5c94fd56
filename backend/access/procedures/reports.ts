/*
 * Keeps the store's reports with `owner`; a cashier's `till` access opens none of those listed
 * here.
 */
import type { Procedures } from '../audiences.ts'

export default {
  report_daily_trends: 'owner',
  report_inventory_snapshot: 'owner',
  report_marketing_totals: 'owner',
  report_payment_methods: 'owner',
  report_sales_totals: 'owner',
  report_top_customers: 'owner',
  report_top_products: 'owner',
} satisfies Procedures
