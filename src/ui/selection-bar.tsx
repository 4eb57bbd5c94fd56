import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'

export interface SelectionBarProps {
  /** Nothing is shown while it is 0. */
  count: number
  onClear: () => void
  /** What can be done with all of them: small buttons. */
  children: ReactNode
  className?: string
}

/** Replaces the toolbar while rows of a list are selected. */
export function SelectionBar({ count, onClear, children, className }: SelectionBarProps) {
  if (count === 0) return null
  return (
    <div
      className={cn(
        'flex min-h-9 flex-wrap items-center gap-2 rounded-lg bg-brand-50/60 py-0.5 pr-0.5 pl-3 text-sm',
        className,
      )}
    >
      <p role="status" className="mr-auto font-medium text-ink tabular-nums">{`${count} selected`}</p>
      {children}
      <Button size="sm" variant="ghost" onClick={onClear}>
        Clear
      </Button>
    </div>
  )
}
