/*
 * Lets a cashier read returns, their items and store credits, and delete returns.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  return_items: { cashier: ['select'] },
  returns: { cashier: ['select', 'delete'] },
  store_credits: { cashier: ['select'] },
} satisfies TableAccess
