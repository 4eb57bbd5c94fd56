/*
 * Reads and writes message threads, their messages, inquiries, notifications and feedback through
 * Supabase, passing each response through unwrap. Reads and updates of threads and messages match
 * only rows of the production environment. The store context is set here just for the total unread
 * count and for starting a conversation; before other calls it is up to the caller. Starting a
 * conversation ties the parts together: it creates a thread and then sends the first message into
 * it.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, RowChanges } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { newId } from '@/foundation/runtime/new-id'
import { serverNow } from '@/foundation/runtime/server-clock'
import { type Side, summarizeThread, type ThreadFilters } from './thread-summary'

export interface ThreadPage {
  /** A `last_message_at` in base64: only threads with earlier activity are listed. */
  cursor?: string
  /**
   * Anything but 'asc', also leaving it out, puts the latest activity first.
   */
  order?: 'asc' | 'desc'
  limit?: number
}

type NewThread = NewRow<'ecommerce_message_threads'>
/**
 * What a caller gives to start a conversation; the thread's type is added by the function that is
 * called.
 */
type ConversationStart = Pick<
  NewThread,
  'store_id' | 'store_name' | 'customer_id' | 'customer_name' | 'customer_email' | 'subject'
> & { initial_message: string }

/**
 * Embeds the messages under the name `messages`, which the sort order in getThreads refers to.
 */
const WITH_MESSAGES =
  '*, messages:ecommerce_messages(id, message_content, sender_type, created_at, message_status, is_edited, is_deleted)'

const threadRows = () => backendClient.from('ecommerce_message_threads')
const messageRows = () => backendClient.from('ecommerce_messages')
const inquiryRows = () => backendClient.from('ecommerce_inquiries')
const noticeRows = () => backendClient.from('ecommerce_notifications')
/**
 * Matching the environment along with the id means that a row of another environment counts as not
 * found.
 */
const inProduction = (id: string) => ({ id, environment: 'production' })
const now = () => new Date(serverNow()).toISOString()
/**
 * Drops undefined and empty text but keeps false and null: `{ status: '', is_archived: false }`
 * becomes `{ is_archived: false }`, so asking for threads that are not archived still filters.
 */
const withoutEmpty = (filters: object) =>
  Object.fromEntries(Object.entries(filters).filter(([, value]) => value !== undefined && value !== ''))

/**
 * With `.single()` an id that matches no row is an error, not a silent no-op.
 */
async function updateThread(id: string, changes: RowChanges<'ecommerce_message_threads'>) {
  return unwrap(
    await threadRows().update(changes).match(inProduction(id)).select().single(),
    'Error updating message thread:',
  )
}

/**
 * The side defaults to the customer, so callers asking for a store have to pass 'store' with the
 * store's id.
 */
async function getMessagingStats(ownerId: string, side: Side = 'customer') {
  return unwrap(
    await backendClient.rpc('get_messaging_stats', { p_owner_id: ownerId, p_side: side }).single(),
    'Error fetching messaging stats:',
  )
}

const threads = {
  updateThread,
  getMessagingStats,

  async getThreads(
    ownerId: string,
    side: Side = 'customer',
    filters: ThreadFilters = {},
    page: ThreadPage = {},
  ) {
    // These three don't bear the names of columns, so they are translated below. The remaining
    // filters go into the match under their own names and must be real columns.
    const { archived, muted, unread, ...exact } = filters
    // The side picks the owner's column: 'store' matches store_id. The first sort order applies to
    // the messages within each thread, oldest first; the other two put pinned threads on top and
    // then go by last activity.
    const threadQuery = threadRows()
      .select(WITH_MESSAGES)
      .match(
        withoutEmpty({
          ...exact,
          is_archived: archived,
          is_muted: muted,
          environment: 'production',
          [`${side}_id`]: ownerId,
        }),
      )
      .order('created_at', { referencedTable: 'messages' })
      .order('is_pinned', { ascending: false })
      .order('last_message_at', { ascending: page.order === 'asc' })
    // The query builder changes in place, so the added conditions count without assigning the
    // result.
    if (unread) threadQuery.gt(`unread_count_${side}`, 0)
    // Strictly earlier, so the thread whose time made the cursor isn't listed again.
    if (page.cursor) threadQuery.lt('last_message_at', atob(page.cursor))
    const rows = unwrap(
      await threadQuery.limit(page.limit ?? DEFAULT_QUERY_CAP),
      'Error fetching message threads:',
    )
    return rows.map((thread) => summarizeThread(thread, side))
  },

  // Gives the plain row without messages or summary, and null when there is none.
  getThread: async (id: string) =>
    unwrap(
      await threadRows().select('*').match(inProduction(id)).maybeSingle(),
      'Error fetching message thread:',
    ),
  createThread: async (thread: NewThread) =>
    unwrap(await threadRows().insert(thread).select().single(), 'Error creating message thread:'),

  async markThreadAsRead(id: string, reader: Side): Promise<void> {
    unwrap(
      await backendClient.rpc('mark_thread_read', { p_thread_id: id, p_reader: reader }),
      'Error marking thread as read:',
    )
  },

  // Passing false undoes it and clears the time, so the flag and its time always change together.
  // Muting and pinning work the same way.
  archiveThread: (id: string, flag = true) =>
    updateThread(id, { is_archived: flag, archived_at: flag ? now() : null }),
  muteThread: (id: string, flag = true) =>
    updateThread(id, { is_muted: flag, muted_at: flag ? now() : null }),
  pinThread: (id: string, flag = true) =>
    updateThread(id, { is_pinned: flag, pinned_at: flag ? now() : null }),

  // Unlike its neighbours it sets the store context itself, and it counts for the store's side.
  async getTotalUnreadCount(storeId: string): Promise<number> {
    await setStoreContext(storeId)
    return (await getMessagingStats(storeId, 'store')).unreadInInbox
  },
}

async function updateMessage(id: string, changes: RowChanges<'ecommerce_messages'>) {
  return unwrap(
    await messageRows().update(changes).match(inProduction(id)).select().single(),
    'Error updating message:',
  )
}

const messages = {
  updateMessage,
  getMessages: async (threadId: string) =>
    unwrap(
      await messageRows()
        .select('*')
        .match({ thread_id: threadId, environment: 'production' })
        .order('created_at')
        .limit(DEFAULT_QUERY_CAP),
      'Error fetching messages:',
    ),
  /** Pass the same `id` when retrying, and the message is sent once. */
  async sendMessage(message: NewRow<'ecommerce_messages'>) {
    // Inserting first and looking afterwards avoids a gap between a check and the insert. A unique
    // violation usually means that an earlier attempt got through, so the stored row is returned
    // as the result. If another unique rule was broken and no row has this id, `.single()` reports
    // an error.
    const response = await messageRows().insert(message).select().single()
    if (response.error && isUniqueViolation(response.error))
      return unwrap(
        await messageRows().select().match(inProduction(message.id)).single(),
        'Error sending message:',
      )
    return unwrap(response, 'Error sending message:')
  },
  // Replaces the stored text; the former wording isn't kept in the row.
  editMessage: (id: string, text: string) =>
    updateMessage(id, { message_content: text, is_edited: true, edited_at: now() }),
  // Only marks the message. The row and its text stay and getMessages still returns them, so
  // whoever shows messages has to check is_deleted.
  deleteMessage: (id: string) => updateMessage(id, { is_deleted: true, deleted_at: now() }),

  // Calls the same database function as markThreadAsRead, but with p_again set.
  async markMessagesAsRead(threadId: string, reader: Side): Promise<void> {
    unwrap(
      await backendClient.rpc('mark_thread_read', { p_thread_id: threadId, p_reader: reader, p_again: true }),
      'Error marking messages as read:',
    )
  },
}

const inquiries = {
  async getInquiries(
    filters: Partial<Record<'status' | 'type' | 'customerId' | 'productId' | 'orderId', string>> = {},
  ) {
    const { status, type, customerId, productId, orderId } = filters
    // Maps the filter names to columns, with `type` becoming inquiry_type. Filters left out or
    // empty don't narrow the list, so no filters at all means all inquiries the caller may see, up
    // to the cap.
    const match = withoutEmpty({
      status,
      inquiry_type: type,
      customer_id: customerId,
      product_id: productId,
      order_id: orderId,
    })
    return unwrap(
      await inquiryRows()
        .select('*')
        .match(match)
        .order('created_at', { ascending: false })
        .limit(DEFAULT_QUERY_CAP),
      'Error fetching inquiries:',
    )
  },
  createInquiry: async (inquiry: NewRow<'ecommerce_inquiries'>) =>
    unwrap(await inquiryRows().insert(inquiry).select().single(), 'Error creating inquiry:'),
  updateInquiry: async (id: string, changes: RowChanges<'ecommerce_inquiries'>) =>
    unwrap(await inquiryRows().update(changes).eq('id', id).select().single(), 'Error updating inquiry:'),
  convertInquiryToThread: async (id: string) =>
    unwrap(
      await backendClient.rpc('convert_inquiry_to_thread', { p_inquiry_id: id }).single(),
      'Error converting inquiry to thread:',
    ),
}

const notifications = {
  getNotifications: async (recipientId: string, recipientType: string) =>
    unwrap(
      await noticeRows()
        .select('*')
        .match({ recipient_id: recipientId, recipient_type: recipientType })
        .order('created_at', { ascending: false })
        .limit(DEFAULT_QUERY_CAP),
      'Error fetching notifications:',
    ),
  createNotification: async (notice: NewRow<'ecommerce_notifications'>) =>
    unwrap(await noticeRows().insert(notice).select().single(), 'Error creating notification:'),
  // No row is asked back, so an unknown id passes without an error.
  async markAsRead(id: string): Promise<void> {
    unwrap(
      await noticeRows().update({ is_read: true, read_at: now() }).eq('id', id),
      'Error marking notification as read:',
    )
  },
}

const feedback = {
  async submitFeedback(fields: NewRow<'ecommerce_message_feedback'>) {
    const storedMessage = unwrap(
      await backendClient.from('ecommerce_message_feedback').insert(fields).select().single(),
      'Error submitting feedback:',
    )
    // Copies the rating to the thread once the feedback is stored. These are two separate
    // requests, so the feedback remains if this one fails.
    await updateThread(fields.thread_id, { customer_satisfaction: fields.rating })
    return storedMessage
  },
}

/**
 * The first message is split off because it is stored as a row of its own, not in the thread.
 */
async function startConversation({ initial_message, ...fields }: NewThread & { initial_message: string }) {
  await setStoreContext(fields.store_id)
  // The thread comes first because the message needs its id. If sending then fails, the thread
  // remains, and calling again creates another one.
  const thread = await threads.createThread(fields)
  const message = await messages.sendMessage({
    id: newId(),
    thread_id: thread.id,
    store_id: thread.store_id,
    message_content: initial_message,
    sender_type: 'customer',
    sender_id: thread.customer_id,
    sender_name: thread.customer_name,
  })
  return { thread, message }
}

const utils = {
  // The type is set after the spread, so it wins over one that slips in with the caller's fields.
  startOrderConversation: (start: ConversationStart & { order_id: string }) =>
    startConversation({ ...start, thread_type: 'order_inquiry' }),
  startProductConversation: (start: ConversationStart & { product_id: string }) =>
    startConversation({ ...start, thread_type: 'product_inquiry' }),
}

export const messagingService = { threads, messages, inquiries, notifications, feedback, utils }
