/*
 * Draws the bell with the unread count that useBell supplies, as a badge for the eye and in the
 * label for screen readers.
 */
import { Bell } from 'lucide-react'
import type { ComponentProps } from 'react'
import { IconButton } from '@/ui/icon-button'
import { useBell } from './use-bell'

/** Counts what is unread. It opens the notifications. */
export function BellButton(props: ComponentProps<'button'>) {
  // At 0 the badge goes and the label is plain. The props are spread first, so a label, title,
  // class or icon passed in gives way to the bell's own.
  const { unreadCount } = useBell()
  return (
    <IconButton
      {...props}
      label={unreadCount > 0 ? `Notifications, ${unreadCount} unread` : 'Notifications'}
      title="Notifications"
      className="relative [&_svg]:size-4.5"
      icon={
        <>
          <Bell aria-hidden="true" />
          {unreadCount > 0 && (
            <span
              aria-hidden="true"
              className="absolute top-[calc(50%-1.125rem)] left-1/2 ml-0.5 grid h-4 min-w-4 place-items-center rounded-full bg-danger px-1 font-semibold text-[0.625rem] text-white tabular-nums leading-none ring-2 ring-surface"
            >
              {unreadCount}
            </span>
          )}
        </>
      }
    />
  )
}
