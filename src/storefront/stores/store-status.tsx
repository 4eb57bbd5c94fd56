/*
 * Tells shoppers whether a store is open: a coloured dot with a word, and for a closed store a
 * line with its next opening time. Both components read `store.status`, and the second renders
 * nothing when the store is open or no next time is known.
 */
import { cn } from '@/ui/cn'
import type { DirectoryStore } from './store-service'

export function OpenBadge({ store }: { store: DirectoryStore }) {
  const { is_open } = store.status
  return (
    <span
      className={cn(
        'inline-flex shrink-0 items-center gap-1.5 font-medium text-xs',
        is_open ? 'text-success-ink' : 'text-danger-ink',
      )}
    >
      <span className="size-1.5 rounded-full bg-current" />
      {is_open ? 'Open' : 'Closed'}
    </span>
  )
}

function formatOpening(time: string, timeZone?: string): string {
  const date = new Date(time)
  try {
    // A zone name the browser doesn't know makes this throw a RangeError, and the catch then shows
    // the reader's own zone.
    return date.toLocaleString(undefined, {
      weekday: 'short',
      day: 'numeric',
      month: 'short',
      hour: 'numeric',
      minute: '2-digit',
      timeZone,
    })
  } catch {
    // The database knows more names of zones than browsers do.
    return date.toLocaleString()
  }
}

export function NextOpening({ store }: { store: DirectoryStore }) {
  const { is_open, next_open_time } = store.status
  if (is_open || !next_open_time) return null
  // A null zone becomes undefined, which the formatter takes as the reader's own zone.
  const when = formatOpening(next_open_time, store.timezone ?? undefined)
  return <p className="text-ink-faint text-xs leading-5">Opens {when}</p>
}
