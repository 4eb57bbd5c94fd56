import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Spinner } from '@/ui/spinner'

/** A spinner with its text, for content that has no skeleton. */
export function LoadingState({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <p
      role="status"
      className={cn('flex items-center justify-center gap-2 py-16 text-ink-soft text-sm', className)}
    >
      <Spinner />
      {children}
    </p>
  )
}
