/*
 * Passes a store's new messages and its new or changed threads to the caller as the database
 * reports them. One channel per store carries three subscriptions, and rows from other
 * environments are dropped before a callback runs.
 */
import { useEffect, useEffectEvent } from 'react'
import { openChannel } from '@/services/messaging/open-channel'
import type { MessageThread, ThreadMessage } from '@/services/messaging/thread-summary'

interface FeedOptions {
  storeId: string
  onNewMessage: (message: ThreadMessage) => void
  onThreadChange: (thread: MessageThread) => void
  /** What happened before the channel was joined, or while it was down, is not delivered. */
  onJoined: () => void
}

/**
 * A row without an environment counts as live; one marked "test", for example, is ignored.
 */
const isLive = (row: { environment?: string }) => !row.environment || row.environment === 'production'

export function useStoreMessagingFeed({
  storeId,
  onNewMessage,
  onThreadChange,
  onJoined,
}: FeedOptions): void {
  // Effect events call the callbacks of the latest render. The effect can therefore depend on
  // `storeId` alone, and new callback functions don't close and reopen the channel.
  const takeMessage = useEffectEvent(
    (change: { new: ThreadMessage }) => isLive(change.new) && onNewMessage(change.new),
  )
  const takeThread = useEffectEvent(
    (change: { new: MessageThread }) => isLive(change.new) && onThreadChange(change.new),
  )
  const takeStatus = useEffectEvent((status: string) => status === 'SUBSCRIBED' && onJoined())

  useEffect(() => {
    const messages = { schema: 'public', table: 'ecommerce_messages', filter: `store_id=eq.${storeId}` }
    // The schema and the store filter are shared; only the table differs.
    const threads = { ...messages, table: 'ecommerce_message_threads' }
    return openChannel(`messaging:${storeId}`, (channel) =>
      channel
        .on<ThreadMessage>('postgres_changes', { ...messages, event: 'INSERT' }, takeMessage)
        .on<MessageThread>('postgres_changes', { ...threads, event: 'INSERT' }, takeThread)
        .on<MessageThread>('postgres_changes', { ...threads, event: 'UPDATE' }, takeThread)
        .subscribe(takeStatus),
    )
  }, [storeId])
}
