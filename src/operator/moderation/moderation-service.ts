/*
 * Supplies the moderation screens with threads, messages and a live feed. Threads come in pages of
 * 25, each starting behind the last thread of the page before; the messages of a thread come in
 * one request. The feed carries no content to its subscriber, just the id of the thread that had
 * activity, so showing the news takes a new read.
 */
import { infiniteQueryOptions, queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { openChannel } from '@/services/messaging/open-channel'

export type ModerationThread = Database['public']['Functions']['list_moderation_threads']['Returns'][number]

/**
 * An empty `status` or `priority` means no restriction.
 */
export interface ModerationThreadFilters {
  status: string
  priority: string
  unread: boolean
}

const PAGE_SIZE = 25

/**
 * The common start of the thread list keys: invalidating it reaches the lists of all filter
 * combinations.
 */
export const THREADS_KEY = ['operator', 'moderation', 'threads']

/** `next` is the cursor, the page's last thread. It is set when there are more, which one extra row shows. */
export async function listModerationThreads(filters: ModerationThreadFilters, after?: ModerationThread) {
  // The cursor is a time plus an id, so threads with the same `last_message_at` can be told apart
  // at a page boundary. Both are undefined for the first page.
  const rows = unwrap(
    await backendClient.rpc('list_moderation_threads', {
      p_limit: PAGE_SIZE + 1,
      p_status: filters.status || null,
      p_priority: filters.priority || null,
      p_unread: filters.unread,
      p_before_at: after?.last_message_at,
      p_before_id: after?.id,
    }),
  )
  // With 26 rows, 25 are returned and the 25th becomes the cursor, so the 26th opens the next
  // page. With exactly 25 there is no cursor.
  const threads = rows.slice(0, PAGE_SIZE)
  return { threads, next: rows.length > PAGE_SIZE ? threads.at(-1) : undefined }
}

export const moderationThreadsQuery = (filters: ModerationThreadFilters) =>
  infiniteQueryOptions({
    queryKey: [...THREADS_KEY, filters],
    queryFn: ({ pageParam }) => listModerationThreads(filters, pageParam),
    initialPageParam: undefined as ModerationThread | undefined,
    // Undefined tells React Query that there are no further pages, which turns `hasNextPage`
    // false.
    getNextPageParam: (page) => page.next,
    staleTime: 0,
  })

export async function listModerationMessages(threadId: string) {
  // Leaves out deleted messages and internal notes. `not is true` also keeps rows where the note
  // flag is null, which a comparison with false would drop.
  return unwrap(
    await backendClient
      .from('ecommerce_messages')
      .select('id, message_content, sender_type, sender_name, created_at')
      .eq('thread_id', threadId)
      .eq('environment', 'production')
      .eq('is_deleted', false)
      .not('is_internal_note', 'is', true)
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
  )
}

export const moderationMessagesQuery = (threadId: string) =>
  queryOptions({
    queryKey: ['operator', 'moderation', 'messages', threadId],
    queryFn: () => listModerationMessages(threadId),
    staleTime: 0,
  })

/** Reports the thread of each new message, and each new thread. Returns the function that unsubscribes. */
export function subscribeModerationFeed(
  onActivity: (threadId: string) => void,
  onStatus: (status: string) => void,
) {
  // Both listeners watch inserts only, so an edited message or a changed status isn't reported.
  const inserts = { event: 'INSERT', schema: 'public', filter: 'environment=eq.production' } as const
  return openChannel('operator-messaging-moderation', (channel) =>
    channel
      .on<Row<'ecommerce_messages'>>(
        'postgres_changes',
        { ...inserts, table: 'ecommerce_messages' },
        (change) => onActivity(change.new.thread_id),
      )
      .on<{ id: string }>('postgres_changes', { ...inserts, table: 'ecommerce_message_threads' }, (change) =>
        onActivity(change.new.id),
      )
      .subscribe(onStatus),
  )
}
