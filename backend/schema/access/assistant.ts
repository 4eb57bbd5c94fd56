/*
 * Lists the assistant's conversations and messages without any settings of their own.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  assistant_conversations: {},
  assistant_messages: {},
} satisfies TableAccess
