/*
 * Keeps product and stock changes with `owner`; the `till` gets one read, the list of online
 * products priced at zero.
 */
import type { Procedures } from '../audiences.ts'

export default {
  change_variant_stock: 'owner',
  create_product_with_variants: 'owner',
  increment_store_storage: 'owner',
  list_zero_priced_online_products: 'till',
  settle_product_save: 'owner',
  update_product_with_variants: 'owner',
  write_product_rows: 'owner',
} satisfies Procedures
