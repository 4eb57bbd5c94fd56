/*
 * Grants a cashier select on payment settings, transaction logs and pending payments.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  payment_settings: { cashier: ['select'] },
  payment_transaction_logs: { cashier: ['select'] },
  pending_c2b_payments: { cashier: ['select'] },
} satisfies TableAccess
