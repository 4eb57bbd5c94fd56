import type { TableAccess } from '../../testing/table-access.ts'

export default {
  ai_action_proposals: { cashier: ['select'] },
  assistant_conversations: {},
  assistant_messages: {},
} satisfies TableAccess
