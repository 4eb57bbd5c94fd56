/*
 * Keeps the profit and returns reports with the `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  report_monthly_profit: 'owner',
  report_product_profit: 'owner',
  report_returns: 'owner',
  store_profit_summary: 'owner',
} satisfies Procedures
