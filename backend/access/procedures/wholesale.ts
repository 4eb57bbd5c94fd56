/*
 * Keeps catalogs, prices and credit limits with `supplier`, so a buyer's role alone opens none of
 * these calls.
 */
import type { Procedures } from '../audiences.ts'

export default {
  b2b_catalog_variant_ids: 'supplier',
  b2b_confirm_credit_limit: 'supplier',
  b2b_item_counts: 'supplier',
  b2b_replace_catalog_items: 'supplier',
  b2b_resolve_price: 'supplier',
  b2b_set_credit_limit: 'supplier',
  b2b_variant_options: 'supplier',
} satisfies Procedures
