import type { TableAccess } from '../../testing/table-access.ts'

export default {
  assistant_conversations: { cashier: ['select', 'delete'] },
  assistant_messages: { cashier: ['select'] },
} satisfies TableAccess
