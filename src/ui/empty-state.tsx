import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

export interface EmptyStateProps {
  icon?: ReactNode
  /** What is not there yet. */
  title: ReactNode
  /** What this place is for. */
  description?: ReactNode
  /** The next step: one button, or a primary and a quiet one. */
  action?: ReactNode
  className?: string
}

export function EmptyState({ icon, title, description, action, className }: EmptyStateProps) {
  return (
    <div className={cn('flex flex-col items-center px-6 py-12 text-center', className)}>
      {icon && (
        <div aria-hidden="true" className="mb-3 text-ink-faint [&_svg]:size-6 [&_svg]:stroke-[1.5]">
          {icon}
        </div>
      )}
      <p className="text-balance font-medium text-ink text-sm">{title}</p>
      {description && <p className="mt-1 max-w-md text-pretty text-ink-soft text-sm">{description}</p>}
      {action && <div className="mt-4 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  )
}
