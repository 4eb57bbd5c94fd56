/*
 * Gives a cashier select, and no writing, on the assistant's action proposals.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  ai_action_proposals: { cashier: ['select'] },
} satisfies TableAccess
