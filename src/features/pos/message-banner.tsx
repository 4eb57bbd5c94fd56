/*
 * Shows the current message in a strip laid over its container, coloured and marked with an icon
 * by tone. It keeps no state or timer: passing null clears it.
 */
import { CircleAlert, CircleCheck } from 'lucide-react'
import { cn } from '@/ui/cn'
import type { Message } from './use-message'

/**
 * Keyed by the message's tone, so a new tone needs its classes here.
 */
const LOOK = {
  success: 'border-success-line bg-success-surface text-success-ink',
  danger: 'border-danger-line bg-danger-surface text-danger-ink',
}

/** Overlays the page's title, always in one place: the layout doesn't shift, and no button is covered. */
export function MessageBanner({ message }: { message: Message | null }) {
  // The live region stays mounted without a message, because screen readers announce changes
  // inside a region that already exists. It lets clicks through to what lies beneath, and it fills
  // its nearest positioned ancestor. On small screens a danger message drops its description to
  // leave room for the title.
  return (
    <div aria-live="assertive" className="pointer-events-none absolute inset-0 z-10">
      {message && (
        <p
          className={cn(
            'flex h-full items-center gap-2 rounded-lg border px-3 font-medium [&>svg]:size-4 [&>svg]:shrink-0',
            LOOK[message.tone],
          )}
        >
          {message.tone === 'success' ? (
            <CircleCheck aria-hidden="true" />
          ) : (
            <CircleAlert aria-hidden="true" />
          )}
          <span className="line-clamp-2 min-w-0 leading-4">{message.title}</span>
          {message.description && (
            <span
              className={cn(
                'ml-auto shrink-0 font-normal tabular-nums',
                message.tone === 'danger' && 'max-sm:hidden',
              )}
            >
              {message.description}
            </span>
          )}
        </p>
      )}
    </div>
  )
}
