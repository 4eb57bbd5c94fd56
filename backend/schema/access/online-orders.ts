/*
 * Lets a cashier read online orders and items, but update orders alone.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  online_order_items: { cashier: ['select'] },
  online_orders: { cashier: ['select', 'update'] },
} satisfies TableAccess
