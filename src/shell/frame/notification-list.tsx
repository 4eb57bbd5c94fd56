/*
 * Shows the bell with a popover that lists the notifications of the open store. useBell supplies
 * the entries, the unread count and markRead, which takes a test for the entries to mark. Opening
 * the popover again or pressing the button below the list marks them all, while following an entry
 * marks that one, closes the list and goes to its page.
 */
import { Bell, X } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { formatTimeAgo } from '@/foundation/locale/dates'
import type { BellNotification } from '@/services/notifications/notifications'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { mayLeave } from '@/ui/use-leave-guard'
import { BellButton } from './bell-button'
import { useBell } from './use-bell'

/**
 * Built from spans, because it also sits inside a button, where HTML allows no block elements. The
 * dot is placed against the row, which therefore has to be positioned.
 */
function Entry({ title, message, createdAt, read }: BellNotification) {
  return (
    <>
      {!read && (
        <span
          aria-hidden="true"
          className="absolute top-[1.0625rem] left-[0.3125rem] size-1.5 rounded-full bg-brand-600"
        />
      )}
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline justify-between gap-3">
          <span className="truncate font-medium text-ink">{title}</span>
          <span className="shrink-0 text-ink-faint text-xs">{formatTimeAgo(createdAt)}</span>
        </span>
        <span className="mt-0.5 block break-words text-ink-soft">{message}</span>
      </span>
    </>
  )
}

/** What happened in the open store, and the way to the page that handles it. */
export default function NotificationList() {
  const { notifications, unreadCount, markRead, isLoadingError, refetch } = useBell()
  // Starts open, so the list shows as soon as it is mounted, without another click on the bell.
  const [open, setOpen] = useState(true)
  const navigate = useNavigate()

  // Handles opening and closing through the popover. Closing marks nothing, and with no unread
  // entries the call is spared.
  const change = (next: boolean) => {
    setOpen(next)
    if (next && unreadCount > 0) void markRead(() => true)
  }
  // Closes the list first and doesn't wait for markRead, so a slow request holds up neither. The
  // entry is marked even if mayLeave then refuses and the user stays on the page. An entry already
  // read is not marked again.
  const follow = ({ id, read, href }: BellNotification) => {
    setOpen(false)
    if (!read) void markRead((entry) => entry.id === id)
    if (href && mayLeave()) navigate(href)
  }
  // Shared by rows with and without a link, so that both look alike. `relative` anchors the unread
  // dot of Entry.
  const row = (read: boolean) => cn('relative block w-full px-4 py-3 text-left', !read && 'bg-info-surface')
  // The failed state is tested before the empty one, since a list that couldn't be loaded must not
  // read as "No notifications". Entries with an href become buttons that call follow; the others
  // are plain blocks. The button at the end is disabled at an unread count of 0, when there is
  // nothing to mark.
  return (
    <Popover
      open={open}
      onOpenChange={change}
      align="end"
      label="Notifications"
      className="flex max-h-[calc(100dvh-5rem)] w-[calc(100vw-1rem)] flex-col p-0 sm:w-[24rem]"
      trigger={<BellButton />}
    >
      <div className="flex shrink-0 items-center gap-2 border-line-soft border-b py-2 pr-2 pl-4">
        <h2 className="font-semibold text-ink text-sm">Notifications</h2>
        {unreadCount > 0 && <Badge tone="brand">{`${unreadCount} new`}</Badge>}
        <IconButton
          size="sm"
          label="Close notifications"
          icon={<X />}
          className="ml-auto"
          onClick={() => setOpen(false)}
        />
      </div>
      {isLoadingError ? (
        <FailedState onRetry={() => void refetch()} className="py-10" />
      ) : notifications.length === 0 ? (
        <EmptyState icon={<Bell />} title="No notifications" className="py-10" />
      ) : (
        <>
          <ul className="divide-y divide-line-soft overflow-y-auto sm:max-h-[24rem]">
            {notifications.map((entry) => (
              <li key={entry.id}>
                {entry.href ? (
                  <button
                    type="button"
                    onClick={() => follow(entry)}
                    className={cn(row(entry.read), 'focus-ring-inside transition-colors hover:bg-ink/4')}
                  >
                    <Entry {...entry} />
                  </button>
                ) : (
                  <div className={row(entry.read)}>
                    <Entry {...entry} />
                  </div>
                )}
              </li>
            ))}
          </ul>
          <div className="flex shrink-0 items-center justify-between border-line-soft border-t py-1.5 pr-2 pl-4 text-ink-soft text-xs">
            {unreadCount > 0 ? `${unreadCount} unread` : 'All caught up'}
            <Button
              variant="ghost"
              size="sm"
              disabled={unreadCount === 0}
              onClick={() => void markRead(() => true)}
            >
              Mark all as read
            </Button>
          </div>
        </>
      )}
    </Popover>
  )
}
