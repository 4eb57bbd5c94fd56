import type { TableAccess } from '../../testing/table-access.ts'

export default {
  payment_transaction_logs: { cashier: ['select'] },
  pending_c2b_payments: { cashier: ['select'] },
  printed_receipts_log: { cashier: ['select', 'insert'] },
  sale_items: { cashier: ['select'] },
  sales: { cashier: ['select', 'update'] },
} satisfies TableAccess
