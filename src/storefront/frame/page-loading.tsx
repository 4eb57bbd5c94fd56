/*
 * Fills most of the screen with a spinner and a label, which role="status" lets screen readers
 * announce.
 */
import { Spinner } from '@/ui/spinner'

export function PageLoading({ label }: { label: string }) {
  return (
    <div
      role="status"
      className="flex min-h-[70dvh] flex-col items-center justify-center gap-3 text-ink-soft"
    >
      <Spinner className="size-6" />
      {label}
    </div>
  )
}
