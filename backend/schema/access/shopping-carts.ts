/*
 * Lists shopping carts and wishlists with empty entries, granting nothing here.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  shopping_carts: {},
  wishlists: {},
} satisfies TableAccess
