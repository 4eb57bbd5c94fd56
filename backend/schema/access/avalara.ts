/*
 * Gives a cashier select, and no writing, on the tax code map.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  avalara_tax_code_map: { cashier: ['select'] },
} satisfies TableAccess
