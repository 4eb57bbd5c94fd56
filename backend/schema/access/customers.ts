/*
 * Lets a cashier add and change customers, but only read their stores and tiers.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  customer_stores: { cashier: ['select'] },
  customer_tiers: { cashier: ['select'] },
  customers: { cashier: ['select', 'insert', 'update'] },
} satisfies TableAccess
