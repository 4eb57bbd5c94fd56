/*
 * Grants a cashier select, and no write, on campaigns and promotions.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  campaigns: { cashier: ['select'] },
  promotions: { cashier: ['select'] },
} satisfies TableAccess
