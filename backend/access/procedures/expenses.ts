/*
 * Keeps expenses with `owner`, the searches and sums as well as the approvals.
 */
import type { Procedures } from '../audiences.ts'

export default {
  approve_recurring_expense: 'owner',
  process_recurring_expenses: 'owner',
  search_expenses: 'owner',
  sum_category_spending: 'owner',
  sum_expenses: 'owner',
} satisfies Procedures
