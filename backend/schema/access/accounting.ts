/*
 * Gives a cashier select on the account types and chart of accounts.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  account_types: { cashier: ['select'] },
  chart_of_accounts: { cashier: ['select'] },
} satisfies TableAccess
