/*
 * Grants a cashier select on refunds, with no right to write.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  refunds: { cashier: ['select'] },
} satisfies TableAccess
