/*
 * Centres a spinner beside the caller's text, as a status for screen readers.
 */
import { Spinner } from '@/ui/spinner'

export function Loading({ children }: { children: string }) {
  return (
    <p role="status" className="flex items-center justify-center gap-2 py-16 text-ink-soft text-sm">
      <Spinner />
      {children}
    </p>
  )
}
