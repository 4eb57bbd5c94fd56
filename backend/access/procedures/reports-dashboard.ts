/*
 * Gives `owner` the dashboard's parts, but `supplier` the wholesale one.
 */
import type { Procedures } from '../audiences.ts'

export default {
  dashboard_catalog: 'owner',
  dashboard_products: 'owner',
  dashboard_sales: 'owner',
  dashboard_wholesale: 'supplier',
} satisfies Procedures
