/*
 * Shows a spinner beside a short text, announced as a status message.
 */
import { Spinner } from '@/ui/spinner'

export function FinishingBanner({ children }: { children: string }) {
  return (
    <p role="status" className="flex items-center gap-2 text-ink-soft text-sm">
      <Spinner className="size-4" />
      {children}
    </p>
  )
}
