/*
 * Lets a cashier read sales data, log printed receipts and update sales.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  printed_receipts_log: { cashier: ['select', 'insert'] },
  sale_items: { cashier: ['select'] },
  sales: { cashier: ['select', 'update'] },
} satisfies TableAccess
