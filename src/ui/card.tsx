import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

export interface CardProps {
  title?: ReactNode
  description?: ReactNode
  /** At the right of the title. */
  actions?: ReactNode
  children?: ReactNode
  footer?: ReactNode
  /** A table or list fills the card to its edges. */
  flush?: boolean
  className?: string
}

/** One subject on a white ground. Cards don't go into cards: inside one, space and a `border-line-soft` rule part things. */
export function Card({ title, description, actions, children, footer, flush = false, className }: CardProps) {
  return (
    <section className={cn('min-w-0 rounded-xl border border-line bg-surface', className)}>
      {(title || actions) && (
        <header
          className={cn(
            'flex flex-wrap items-start justify-between gap-x-4 gap-y-2 px-5 pt-4',
            flush && 'pb-4',
          )}
        >
          <div className="min-w-0">
            {title && <h2 className="font-semibold text-ink text-sm">{title}</h2>}
            {description && <p className="mt-0.5 text-ink-soft text-sm">{description}</p>}
          </div>
          {actions && <div className="flex items-center gap-2">{actions}</div>}
        </header>
      )}
      {children !== undefined && <div className={flush ? '' : 'px-5 py-4'}>{children}</div>}
      {footer && (
        <footer className="flex flex-wrap items-center justify-end gap-2 border-line-soft border-t px-5 py-3">
          {footer}
        </footer>
      )}
    </section>
  )
}
