/*
 * Reserves these reports for the owner; a cashier must be refused.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_cash_flow: 'owner',
  get_general_ledger: 'owner',
  get_ledger_sums: 'owner',
} satisfies Procedures
