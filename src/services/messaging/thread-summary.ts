/*
 * Turns a thread row with its messages into the flat shape that an inbox lists, and keeps such a
 * list current when one thread changes. The summary type is taken from what summarizeThread
 * returns, so a field added there is at once part of what placeThread accepts. placeThread works
 * on loaded data alone and returns a new array, leaving the given list as it was.
 */
import type { Row } from '@/foundation/backend/records'

export type MessageThread = Row<'ecommerce_message_threads'>
export type ThreadMessage = Row<'ecommerce_messages'>
export type Side = ThreadMessage['sender_type']

type EmbeddedMessage = Pick<
  ThreadMessage,
  'id' | 'message_content' | 'sender_type' | 'created_at' | 'message_status' | 'is_edited' | 'is_deleted'
>

/** A thread as one side's inbox lists it. The messages come oldest first. */
export function summarizeThread(thread: MessageThread & { messages: EmbeddedMessage[] }, side: Side) {
  // The preview is the last message that is not deleted, so it depends on the oldest-first order.
  // An empty text also gives "No messages". Deleted messages stay in `messages`, marked by
  // `isDeleted`.
  return {
    id: thread.id,
    provider: thread.store_name,
    providerAvatar: thread.store_avatar ?? '',
    customerId: thread.customer_id,
    customerName: thread.customer_name,
    customerEmail: thread.customer_email,
    customerPhone: thread.customer_phone,
    productId: thread.product_id,
    orderId: thread.order_id,
    threadType: thread.thread_type,
    subject: thread.subject,
    lastMessage: thread.messages.findLast(({ is_deleted }) => !is_deleted)?.message_content || 'No messages',
    lastMessageTime: thread.last_message_at,
    unreadCount: side === 'customer' ? thread.unread_count_customer : thread.unread_count_store,
    status: thread.status,
    priority: thread.priority,
    isArchived: thread.is_archived,
    isMuted: thread.is_muted,
    isPinned: thread.is_pinned,
    messages: thread.messages.map((message) => ({
      id: message.id,
      content: message.message_content,
      timestamp: message.created_at,
      isFromUser: message.sender_type === 'customer',
      status: message.message_status ?? 'sent',
      isEdited: message.is_edited,
      isDeleted: message.is_deleted,
    })),
  }
}

export type ThreadSummary = ReturnType<typeof summarizeThread>

/**
 * A filter left out restricts nothing, except that archived threads are dropped unless `archived`
 * is true.
 */
export interface ThreadFilters {
  id?: string
  status?: string
  priority?: string
  thread_type?: string
  archived?: boolean
  muted?: boolean
  unread?: boolean
}

/** Puts a thread's new state into a loaded list. One that was just read or unarchived stays where the user sees it. */
export function placeThread(
  list: ThreadSummary[],
  thread: ThreadSummary,
  filters: ThreadFilters,
): ThreadSummary[] {
  const otherThreads = list.filter(({ id }) => id !== thread.id)
  const fits =
    (filters.archived || !thread.isArchived) &&
    (!filters.status || filters.status === thread.status) &&
    (!filters.priority || filters.priority === thread.priority)
  // Asked only of a thread that was not in the list. A loaded one with `unreadCount` 0 therefore
  // stays under `unread`, while an unloaded one with 0 is kept out.
  const mayEnter = (!filters.archived || thread.isArchived) && (!filters.unread || thread.unreadCount > 0)
  // Equal lengths mean that the filter above removed nothing, so the thread is new to this list.
  if (!fits || (otherThreads.length === list.length && !mayEnter)) return otherThreads
  // Pinned threads lead, and the time decides only between two that are both pinned or both not.
  return [thread, ...otherThreads].sort(
    (a, b) =>
      Number(b.isPinned) - Number(a.isPinned) ||
      Date.parse(b.lastMessageTime) - Date.parse(a.lastMessageTime),
  )
}
