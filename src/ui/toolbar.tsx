import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

export interface ToolbarProps {
  /** The search field first, then the filters. */
  children: ReactNode
  /** At the right: the view, an export. */
  end?: ReactNode
  className?: string
}

/** The line above a list that narrows it. Filters in it keep their own width. */
export function Toolbar({ children, end, className }: ToolbarProps) {
  return (
    <div className={cn('flex flex-wrap items-center gap-2', className)}>
      {children}
      {end && <div className="ml-auto flex items-center gap-2">{end}</div>}
    </div>
  )
}
