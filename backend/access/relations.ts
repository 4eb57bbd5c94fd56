import type { Intruder } from './world.ts'

/** The tables that have no line in `backend/schema/access`: no stranger and no cashier gets at them. */
export const GUARDED_TABLES = `
  ad_bookings ad_campaigns ad_events ad_rate_cards ad_slots ads_account_health ads_approval_queue
  ads_automation_rules ads_autonomous_config ads_conversion_capture ads_experiment_variants ads_experiments
  ads_marketing_goals ads_spend_daily ads_write_log agencies agency_api_clients agency_appearance_versions
  agency_applications agency_b2b_conversion_requests agency_category_templates agency_extensions
  agency_integrations agency_invitations agency_spec_templates agency_subcategory_templates api_keys
  audit_log b2b_approvals b2b_business_units b2b_buyer_accounts b2b_buyer_price_assignments b2b_buyer_users
  b2b_catalog_assignments b2b_catalog_items b2b_catalogs b2b_credit_limit_changes b2b_fulfillments
  b2b_invoices b2b_payments b2b_price_list_items b2b_price_lists b2b_purchase_orders b2b_quotes b2b_rfqs
  b2b_settings broadcasts campaign_audiences campaign_spend_events cart_abandoned_emitted channel_item_status
  channel_sync_logs cms_categories cms_lookbooks cms_post_lookbooks cms_post_products cms_posts cms_settings
  collection_items collection_payments collection_types collections currency_regions custom_field_definitions
  custom_field_values customer_addresses customer_message_activity customer_message_templates
  data_export_jobs ecommerce_inquiries ecommerce_message_feedback ecommerce_message_threads
  ecommerce_messages ecommerce_notifications expense_categories expense_category_templates expenses
  extension_audit_findings extension_runs extension_usage google_ads_settings invoice_payment_settings
  journal_entries journal_entry_lines ledger_days marketplace_collection_items marketplace_collections
  marketplace_fulfillment_exceptions marketplace_promotion_optins marketplace_promotions
  media_generation_jobs merchant_listing_items merchant_listing_reviews merchant_presence meta_ads_settings
  mv_connect_sessions newsletter_subscribers order_status_note_presets order_status_notes product_events
  product_reviews recurring_expense_instances recurring_expense_templates sales_channels sourcing_escrows
  sourcing_listings sourcing_quotes sourcing_rfqs stock_reservations store_credit_transactions
  store_payment_authorizations storefront_events super_admin_roles support_ticket_messages support_tickets
  unposted_stock_changes
  user_invitations webhook_deliveries webhook_endpoints webhook_events`

/** Each view, by which of the intruders may read others' rows in it. */
export const VIEWS = {
  anyone: 'marketplace_products_view product_reviews_summary',
  cashier: `inventory_view online_inventory_view online_product_sales_summary pos_inventory_view
    returns_list store_credits_list`,
  nobody: `account_balances agency_client_list cms_posts_view collection_list general_ledger
    operator_customers operator_merchants operator_orders operator_products trial_balance`,
}

/**
 * Shared by the `cms_` entries below. A row with status `draft`, say, matches `neq.published`, so
 * it must not come back, while a published one falls outside the filter and may be read. Without
 * `as const`, `to` would widen to `string`, which the type of `PARTLY_SHOWN` refuses.
 */
const unpublished = { to: 'anyone', rest: 'status=neq.published' } as const

/** Where some rows are shown beyond the entry: to whom, and the query for the rest, which must stay hidden. */
export const PARTLY_SHOWN: Record<string, { to: 'anyone' | Intruder; rest: string }> = {
  agencies: { to: 'uncheckedAgent', rest: 'id=neq.@agency' },
  agency_members: { to: 'uncheckedAgent', rest: 'agency_id=neq.@agency' },
  cms_lookbooks: unpublished,
  cms_posts: unpublished,
  cms_posts_view: unpublished,
  journal_entries: {
    to: 'cashier',
    rest: 'reference_type=not.in.(SALE,SALE_COGS,ONLINE_ORDER,ONLINE_ORDER_COGS)',
  },
  stores: { to: 'anyone', rest: 'or=(owner_id.not.is.null,feed_token.not.is.null)' },
  user_stores: { to: 'cashier', rest: 'role=neq.cashier' },
}
