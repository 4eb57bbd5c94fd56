/*
 * Gives `operator` the view across merchants, customers, orders and products, and the calls that
 * enforce against a merchant or open its business. `store_closure_reason` is the exception: any
 * signed-in caller may ask it, whatever their role.
 */
import type { Procedures } from '../audiences.ts'

export default {
  brellix_agencies_overview: 'operator',
  merchant_enforcement_set: 'operator',
  merchant_open_business: 'operator',
  operator_customer_stats: 'operator',
  operator_external_order_count: 'operator',
  operator_list_customers: 'operator',
  operator_list_merchants: 'operator',
  operator_list_orders: 'operator',
  operator_list_products: 'operator',
  operator_order_stats: 'operator',
  operator_orders_by_day: 'operator',
  operator_overview: 'operator',
  operator_paid_sales: 'operator',
  operator_product_stats: 'operator',
  operator_recent_orders: 'operator',
  operator_store_stats: 'operator',
  operator_top_stores: 'operator',
  store_closure_reason: 'signedIn',
} satisfies Procedures
