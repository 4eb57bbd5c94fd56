/*
 * Keeps the choice of website products with `owner`, while the `till` may search products.
 */
import type { Procedures } from '../audiences.ts'

export default {
  count_website_products: 'owner',
  list_website_product_states: 'owner',
  list_website_products: 'owner',
  search_products: 'till',
  set_website_products: 'owner',
} satisfies Procedures
