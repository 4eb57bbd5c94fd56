/*
 * Grants a cashier select on invoice_settings, with no right to write.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  invoice_settings: { cashier: ['select'] },
} satisfies TableAccess
