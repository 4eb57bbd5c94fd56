import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

/** For the link or button in `back`, which begins with an arrow. */
export const BACK_LINK =
  'focus-ring tap-around relative inline-flex items-center gap-1.5 rounded-md hover:text-ink [&_svg]:size-4'

export interface PageHeaderProps {
  title: ReactNode
  description?: ReactNode
  /** The quiet buttons first and the page's one primary button last. */
  actions?: ReactNode
  /** The way back, a link, above the title. */
  back?: ReactNode
  className?: string
}

export function PageHeader({ title, description, actions, back, className }: PageHeaderProps) {
  return (
    <header className={cn('flex flex-wrap items-start justify-between gap-x-6 gap-y-3', className)}>
      <div className="min-w-0 sm:flex-1 sm:basis-64">
        {back && <div className="mb-1 text-ink-soft text-sm">{back}</div>}
        <h1 className="text-balance font-semibold text-ink text-xl leading-8 tracking-tight">{title}</h1>
        {description && <p className="mt-0.5 max-w-prose text-pretty text-ink-soft text-sm">{description}</p>}
      </div>
      {actions && <div className="flex flex-wrap items-center gap-2">{actions}</div>}
    </header>
  )
}
