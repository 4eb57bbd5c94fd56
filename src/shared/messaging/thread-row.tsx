/*
 * Draws one conversation as a list item whose whole area is a single button. All data comes from
 * the parent through props, and a click only calls `onOpen`, so which row is open is decided
 * outside. The row keeps no state of its own; from the store it takes just the time zone used to
 * format the last message's time.
 */
import { BellOff, Pin } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ThreadSummary } from '@/services/messaging/thread-summary'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { ThreadInitial, ThreadStatusBadge, ThreadTypeChip } from './thread-marks'

/**
 * `isOpen` and `isOnline` are passed beside the thread because they describe the viewer's screen
 * and the customer's presence, not the summary itself.
 */
interface ThreadRowProps {
  thread: ThreadSummary
  isOpen: boolean
  isOnline: boolean
  onOpen: () => void
}

export function ThreadRow({ thread, isOpen, isOnline, onOpen }: ThreadRowProps) {
  // The time is shown in the store's zone rather than the browser's, so staff in different places
  // read the same hour.
  const timeZone = useStoreTimezone()
  // One test drives the bold name, the stronger last message and the badge, so they can't
  // disagree. With a count of 0 the row is plain and no "0" badge appears.
  const isUnread = thread.unreadCount > 0
  return (
    <li>
      <button
        type="button"
        aria-current={isOpen}
        onClick={onOpen}
        className={cn(
          'flex w-full gap-3 p-3 text-start text-sm -outline-offset-2',
          isOpen ? 'bg-brand-50' : 'hover:bg-canvas',
        )}
      >
        <ThreadInitial thread={thread} isOnline={isOnline} />
        <span className="flex min-w-0 flex-1 flex-col gap-0.5">
          <span className="flex items-center gap-1.5 text-ink-soft">
            <span className={cn('truncate text-ink', isUnread ? 'font-bold' : 'font-medium')}>
              {thread.customerName || thread.provider}
            </span>
            {thread.isPinned && <Pin role="img" aria-label="Pinned" className="size-3 shrink-0" />}
            {thread.isMuted && <BellOff role="img" aria-label="Muted" className="size-3 shrink-0" />}
            <span className="ms-auto shrink-0 text-xs">
              {formatStoreDateTime(thread.lastMessageTime, timeZone)}
            </span>
          </span>
          <span className="truncate text-ink">{thread.subject}</span>
          <span className={cn('truncate text-xs', isUnread ? 'font-semibold text-ink' : 'text-ink-soft')}>
            {thread.lastMessage}
          </span>
          <span className="mt-1 flex items-center gap-1.5">
            <ThreadStatusBadge status={thread.status} />
            <ThreadTypeChip type={thread.threadType} />
            {isUnread && (
              <Badge tone="brand" className="ms-auto">
                {thread.unreadCount}
                <span className="sr-only"> unread</span>
              </Badge>
            )}
          </span>
        </span>
      </button>
    </li>
  )
}
