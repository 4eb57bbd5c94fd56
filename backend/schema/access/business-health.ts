/*
 * Lists the credit score calculations without any settings of their own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  credit_score_calculations: {},
} satisfies TableAccess
