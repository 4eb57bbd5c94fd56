/*
 * Divides wholesale orders by side. The `supplier` answers quotes and approvals, ships, invoices
 * and records payments, while `owner` covers a store's own payables, purchases and suppliers, and
 * also direct orders and `b2b_closed_buyers`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  b2b_accept_quote: 'supplier',
  b2b_cancel_purchase_order: 'supplier',
  b2b_closed_buyers: 'owner',
  b2b_confirm_purchase_order: 'supplier',
  b2b_create_direct_order: 'owner',
  b2b_decide_approval: 'supplier',
  b2b_decline_rfq: 'supplier',
  b2b_mark_direct_order_paid: 'owner',
  b2b_my_payables: 'owner',
  b2b_my_purchase_orders: 'owner',
  b2b_my_suppliers: 'owner',
  b2b_order_shortages: 'supplier',
  b2b_price_direct_order: 'owner',
  b2b_record_fulfillment: 'supplier',
  b2b_record_payment: 'supplier',
  b2b_record_refund: 'supplier',
  b2b_shipped_units: 'supplier',
  b2b_summary: 'supplier',
  b2b_void_invoice: 'supplier',
  b2b_withdraw_quote: 'supplier',
} satisfies Procedures
