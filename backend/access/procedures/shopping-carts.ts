/*
 * Shows `owner` what shoppers left in carts, wishlists and checkouts, and the conversion.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_shopping_conversion: 'owner',
  get_shopping_summary: 'owner',
  list_abandoned_checkouts: 'owner',
  list_cart_lines: 'owner',
  list_wishlist_entries: 'owner',
} satisfies Procedures
