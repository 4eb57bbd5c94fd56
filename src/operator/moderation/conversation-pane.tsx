/*
 * Shows the messages of one moderation thread, without a way to reply. The header is drawn from
 * the `thread` passed in, while the messages are fetched by its id, so the header is there before
 * they arrive. When they do, the effect scrolls the log to its end. `onBack` belongs to a button
 * that shows on narrow screens only, where the pane takes the place of the list.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { QueryState } from '@/shared/lists/query-state'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { type ModerationThread, moderationMessagesQuery } from './moderation-service'
import { ThreadStatusBadge } from './thread-badges'

export function ConversationPane({ thread, onBack }: { thread: ModerationThread; onBack: () => void }) {
  const query = useQuery(moderationMessagesQuery(thread.id))
  const scroller = useRef<HTMLDivElement>(null)
  // Runs after the messages are rendered, so `scrollHeight` already includes them. The query sorts
  // oldest first, which puts the newest at the bottom. React Query keeps the same `data` object
  // when a refetch brings nothing new, so a reader who has scrolled up is moved only when the
  // messages changed.
  useEffect(() => {
    if (query.data) scroller.current?.scrollTo({ top: scroller.current.scrollHeight, behavior: 'smooth' })
  }, [query.data])
  // Only the sender type `customer` is placed on the left. Any other type goes to the right, and
  // is labelled "Store" if it carries no name.
  return (
    <>
      <header className="flex items-center gap-2 border-line border-b px-4 py-3">
        <IconButton
          label="Back to conversations"
          icon={<ArrowLeft />}
          className="lg:hidden"
          onClick={onBack}
        />
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-semibold text-ink">{thread.subject || 'Conversation'}</h2>
          <p className="truncate text-ink-soft text-xs">
            {thread.merchant_store_name} · {thread.customer_name || 'Customer'}
          </p>
        </div>
        <ThreadStatusBadge status={thread.status} />
      </header>
      <div
        ref={scroller}
        role="log"
        aria-label="Messages"
        className="flex flex-1 flex-col gap-3 overflow-y-auto p-4"
      >
        <QueryState
          query={query}
          loading={<Spinner className="m-auto" />}
          errorTitle="Failed to load messages"
          empty={<p className="m-auto text-ink-faint">No messages in this conversation.</p>}
        >
          {(messages) =>
            messages.map(({ id, sender_type, sender_name, message_content, created_at }) => (
              <div
                key={id}
                className={cn(
                  'max-w-4/5 rounded-xl px-3 py-2',
                  sender_type === 'customer'
                    ? 'self-start bg-canvas text-ink'
                    : 'self-end bg-brand-600 text-white',
                )}
              >
                <p className="font-medium text-xs">
                  {sender_name || (sender_type === 'customer' ? 'Customer' : 'Store')}
                </p>
                <p className="whitespace-pre-wrap break-words">{message_content}</p>
                <p className="mt-1 text-xs">{formatStoreDateTime(created_at)}</p>
              </div>
            ))
          }
        </QueryState>
      </div>
      <p className="border-line border-t px-4 py-2 text-ink-faint text-xs">
        Read-only oversight — operators view conversations but do not reply.
      </p>
    </>
  )
}
