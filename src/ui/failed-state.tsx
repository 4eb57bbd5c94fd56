import { RotateCw, TriangleAlert } from 'lucide-react'
import { createContext, type ReactNode, use } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { useShowsFailure } from '@/ui/shown-failures'

/** Where a failure shows if its own place is locked, and its Try again with it. */
export const FailureOutlet = createContext<Element | null>(null)

export interface FailedStateProps {
  title?: ReactNode
  /** What went wrong: an `Error`, whose message is shown, or a text. */
  error?: unknown
  onRetry?: () => void
  retrying?: boolean
  className?: string
}

export function FailedState({
  title = 'This could not be loaded',
  error,
  onRetry,
  retrying,
  className,
}: FailedStateProps) {
  useShowsFailure()
  const reason = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  const outlet = use(FailureOutlet)
  const failure = (
    <div role="alert" className={cn('flex flex-col items-center px-6 py-12 text-center', className)}>
      <TriangleAlert aria-hidden="true" className="mb-3 size-6 stroke-[1.5] text-danger" />
      <p className="font-medium text-ink text-sm">{title}</p>
      {reason && <p className="mt-1 max-w-md text-pretty text-ink-soft text-sm">{reason}</p>}
      {onRetry && (
        <Button className="mt-4" icon={<RotateCw />} busy={retrying} onClick={onRetry}>
          Try again
        </Button>
      )}
    </div>
  )
  return outlet ? createPortal(failure, outlet) : failure
}
